/*
 * Offers the densities as a group of radio buttons on a glass panel, and works out where that
 * panel stands. The picker only reports a tap through onPick; closing is left to whoever opened
 * it. The placement is a separate function, given the button's rectangle beforehand and the
 * panel's size and free area later.
 */
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import { Pressable } from '../../../motion/pressable';
import {
  type ChatListDensity,
  chatListDensities,
  densityMeasures,
} from '../../../widgets/chat_row/chat_list_density';
import { ChatListDensityIcon } from '../../../widgets/chat_row/density_icon';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './density_picker.module.css';

/** All densities to choose from. */
export function DensityPicker({
  density,
  onPick,
}: {
  density: ChatListDensity;
  onPick: (density: ChatListDensity) => void;
}) {
  return (
    <KelvoGlassSurface
      glassKind="thick"
      radius={22}
      className={styles.picker}
      role="radiogroup"
      aria-label="选择列表显示方式"
    >
      {chatListDensities.map((one) => (
        <Pressable
          key={one}
          kind="chrome"
          className={styles.row}
          role="radio"
          aria-checked={one === density}
          data-testid={`density-pick-${one}`}
          onClick={() => onPick(one)}
        >
          <ChatListDensityIcon density={one} size={20} />
          <span className={styles.label}>{densityMeasures[one].label}</span>
          {one === density && (
            <span className={styles.check}>
              <KelvoLineIcon kind="check" size={18} />
            </span>
          )}
        </Pressable>
      ))}
    </KelvoGlassSurface>
  );
}

/**
 * Least distance between the panel and the sides of the area.
 */
const edge = 12;
const gap = 6;

/** Right edges together, beneath the button or above it; grows from the button's middle. */
export function densityPickerPlacement(
  button: Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>,
): PanelPlacement {
  return {
    place: ({ width, height }, area) => {
      // In an area too narrow for the panel the left limit wins, so the range for the clamp never
      // turns round.
      const rightmost = Math.max(area.left + edge, area.right - width - edge);
      // In an area from 0 to 400, a panel 200 wide under a button from 340 to 384 gets left 184,
      // within 12 and 188.
      const left = clamp(button.right - width, area.left + edge, rightmost);
      const below = button.bottom + gap;
      const fits = below + height <= area.bottom - edge;
      // With the area ending at 300, a panel 150 high and a button from 250 to 294, below would
      // end at 450, so top becomes 94.
      const top = fits ? below : Math.max(area.top + edge, button.top - gap - height);
      // Measured from the panel's own left edge: 362 - 184 = 178 in the example above. The clamp
      // keeps it 16 away from the corners.
      const middle = (button.left + button.right) / 2 - left;
      return { left, top, origin: `${clamp(middle, 16, width - 16)}px top` };
    },
  };
}

function clamp(value: number, low: number, high: number): number {
  // Should low exceed high, high wins.
  return Math.min(high, Math.max(low, value));
}
