/*
 * Shows the present density as an icon button and passes on the member's wish to change it. A tap
 * goes straight to onCycle; a long press loads the picker, pushes it as a menu and hands its
 * result to onPick. The density itself is owned by the parent and comes back as a prop, which
 * swaps the icon.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { PreserveSwitcher } from '../../../motion/content_swap';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import { PopScale } from '../../../motion/pop_scale';
import { useChanges } from '../../../motion/use_changes';
import { type ChatListDensity, densityMeasures } from '../../../widgets/chat_row/chat_list_density';
import { ChatListDensityIcon } from '../../../widgets/chat_row/density_icon';
import { codeForTap } from '../../../widgets/code_for_tap';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoContextMenuPress } from '../../../widgets/overlays/context_menu/context_menu_press';
import { useReports } from '../../../widgets/overlays/use_reports';
import styles from './density_button.module.css';

/**
 * The dynamic import keeps the picker's code apart from the button's.
 */
const loadPicker = codeForTap(() => import('./density_picker'));

/** A tap steps to the next density, a long press offers all of them. */
export function ChatListDensityButton({
  density,
  onCycle,
  onPick,
}: {
  density: ChatListDensity;
  /**
   * The button does not know which density is next; the parent decides.
   */
  onCycle: () => void;
  onPick: (density: ChatListDensity) => void;
}) {
  const stack = useRootStack();
  const reports = useReports();
  // The icon pops only once this is above 0.
  const changes = useChanges(density);
  const openPicker = async (button: DOMRectReadOnly) => {
    // A failed load is reported to the member, and without code no menu is pushed.
    const code = await loadPicker(stack).catch(() => reports.failed(KelvoApiError.noReply().error));
    if (!code) return;
    const { DensityPicker, densityPickerPlacement } = code;
    const picked = await stack.push(
      MotionRoutes.menu<ChatListDensity>(
        (page) => <DensityPicker density={density} onPick={(picked) => page.pop(picked)} />,
        { barrierLabel: '关闭列表显示菜单', placement: densityPickerPlacement(button) },
      ),
    );
    // The push resolves with what the page was popped with. Without a choice nothing changes;
    // picking the present density still calls onPick.
    if (picked) onPick(picked);
  };
  return (
    <KelvoContextMenuPress onOpen={({ rect }) => void openPicker(rect)}>
      <KelvoGlassButton
        label={`列表显示：${densityMeasures[density].label}，点一下切换`}
        aria-description="长按直接选择档位"
        data-testid="chat-list-density-btn"
        onClick={onCycle}
        icon={
          <PreserveSwitcher swapKey={density} look={styles.icon}>
            <PopScale play={changes > 0}>
              <ChatListDensityIcon density={density} size={20} />
            </PopScale>
          </PreserveSwitcher>
        }
      />
    </KelvoContextMenuPress>
  );
}
