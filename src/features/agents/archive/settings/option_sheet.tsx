/*
 * Asks the member to choose one option and gives the answer as a promise. With an anchor the
 * options open in a popover placed by it, without one in a sheet at the bottom; both draw the same
 * rows. A tap goes from the row to onPick, which pops the page with the value, and the push
 * resolves with it. Choosing what already holds pops undefined, so callers need no check of their
 * own for an unchanged choice.
 */
import type { ReactNode } from 'react';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import { usePage, useRootStack } from '../../../../motion/pages/page_context';
import { KelvoGlassButton } from '../../../../widgets/glass/glass_button';
import { KelvoGlassSurface } from '../../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { useOverlayHost } from '../../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { SheetDrag } from '../../../../widgets/overlays/sheet_drag';
import { DividedRows } from '../../../../widgets/rows/divided_rows';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import { pickerPlacement } from '../../../models/picker/model_picker_placement';
import styles from './option_sheet.module.css';

/**
 * The texts are only for show; `value` is what comes back. Without an id, the title, note and
 * subtitle together form the React key, so they must differ within one sheet.
 */
interface OptionItem<T> {
  /** Where others may have the same texts. */
  readonly id?: string;
  readonly value: T;
  readonly title: string;
  /** Small, after the title. */
  readonly note?: string;
  /**
   * Without it the dot is not drawn either, as the dot sits inside this line.
   */
  readonly subtitle?: string;
  /** Before the subtitle: whether it is there. */
  readonly dot?: 'on' | 'off';
  readonly icon?: ReactNode;
  /** What holds now; to choose it changes nothing. */
  readonly selected: boolean;
  /**
   * Drawn before the check mark, and only on the selected option.
   */
  readonly selectedBadge?: string;
  /**
   * Changes the look of the title line alone; the option can still be chosen.
   */
  readonly dimmed?: boolean;
}

export interface OptionSheet<T> {
  readonly title: string;
  /** Under the title. */
  readonly lead?: string;
  /** Under the options. */
  readonly foot?: string;
  readonly items: readonly OptionItem<T>[];
}

/** Lets the member choose one of a few: beside `anchor`, or without it on a sheet. Undefined when nothing changes. */
export function useOptionSheet() {
  // Both forms are pushed on the root stack, whichever page the caller sits on.
  const stack = useRootStack();
  const { metrics } = useOverlayHost();
  // The comma in `<T,>` is needed in a TSX file, where a bare `<T>` would be read as a tag.
  return <T,>(sheet: OptionSheet<T>, anchor?: DOMRect): Promise<T | undefined> => {
    // One text serves as the label of the barrier and as the heading, in the popover as on the
    // sheet.
    const { title: barrierLabel } = sheet;
    if (!anchor) {
      return stack.push(
        MotionRoutes.sheet<T>(
          (page) => <Sheet sheet={sheet} onPick={(value) => page.pop(value)} />,
          {
            barrierLabel,
            barrierColor: 'var(--scrim)',
          },
        ),
      );
    }
    // The placement is worked out when the popover is opened, from the anchor and the metrics of
    // the latest render.
    return stack.push(
      MotionRoutes.popover<T>(
        (page) => (
          <KelvoGlassSurface
            glassKind="thick"
            radius={24}
            className={`${styles.pane} ${styles.popover}`}
          >
            <h2 className={styles.title}>{barrierLabel}</h2>
            <Options sheet={sheet} onPick={(value) => page.pop(value)} />
          </KelvoGlassSurface>
        ),
        { barrierLabel, placement: pickerPlacement(anchor, metrics) },
      ),
    );
  };
}

interface PanelProps<T> {
  sheet: OptionSheet<T>;
  /**
   * Called without a value when the option chosen is the one that holds already.
   */
  onPick: (value?: T) => void;
}

/**
 * The close button pops without a value, so the promise gives undefined, just as for a choice that
 * changes nothing.
 */
function Sheet<T>({ sheet, onPick }: PanelProps<T>) {
  const page = usePage();
  // The padding below keeps the content clear of what covers the bottom edge. With bottom 34 and
  // sheetBottom 8 it is 34 - 8 + 8 = 34. With bottom 300 and sheetBottom 308 it is 0, and anything
  // below zero is raised to 0, since CSS allows no negative padding.
  const { top, bottom, sheetBottom } = useOverlayFrame();
  // The sheet reaches down beside a gesture bar, but not over keys.
  const covered = Math.max(0, bottom - sheetBottom + 8);
  return (
    <SheetDrag bottom={sheetBottom} side={8} top={top + 10} closingDistance={64}>
      <KelvoGlassSurface
        glassKind="thick"
        radius={36}
        className={styles.pane}
        style={{ paddingBottom: covered }}
      >
        <div className={styles.grabber} />
        <div className={styles.head}>
          <KelvoGlassButton
            flat
            label="关闭"
            icon={<KelvoLineIcon kind="x" size={20} />}
            onClick={() => page?.maybePop()}
          />
          <h2 className={styles.title}>{sheet.title}</h2>
        </div>
        <Options sheet={sheet} onPick={onPick} />
      </KelvoGlassSurface>
    </SheetDrag>
  );
}

/** The options alone, for a sheet that holds more. */
export function Options<T>({ sheet: { lead, foot, items }, onPick }: PanelProps<T>) {
  // The first item alone sets the inset of the dividers, 52 with an icon and 16 without, so the
  // items should all have icons or all lack them. An empty list falls back to 16. The lead stays
  // above the scroller, while the foot scrolls along with the options.
  return (
    <>
      {lead && <p className={styles.lead}>{lead}</p>}
      <div className={styles.scroller}>
        <div className={styles.card}>
          <DividedRows inset={items[0]?.icon ? 52 : 16}>
            {items.map((item) => (
              <OptionRow
                key={item.id ?? `${item.title}|${item.note}|${item.subtitle}`}
                item={item}
                onClick={() => onPick(item.selected ? undefined : item.value)}
              />
            ))}
          </DividedRows>
        </div>
        {foot && <p className={styles.foot}>{foot}</p>}
      </div>
    </>
  );
}

/**
 * Knows nothing of values: whether a tap gives the value or undefined is settled by Options, which
 * hands in the handler.
 */
function OptionRow<T>({ item, onClick }: { item: OptionItem<T>; onClick: () => void }) {
  const { title, note, subtitle, dot, icon, selected, selectedBadge, dimmed } = item;
  // `|| undefined` drops the data attributes when they don't apply, so a style that asks only
  // whether one is present works. An 'off' dot is still drawn, just without the mark.
  return (
    <KelvoPressableRow aria-pressed={selected} onClick={onClick}>
      <span className={styles.row}>
        {icon && <span className={styles.icon}>{icon}</span>}
        <span className={styles.texts}>
          <span className={styles.line} data-dimmed={dimmed || undefined}>
            {title}
            {note && <small>{note}</small>}
          </span>
          {subtitle && (
            <span className={`${styles.line} ${styles.subtitle}`}>
              {dot && <span className={styles.dot} data-on={dot === 'on' || undefined} />}
              {subtitle}
            </span>
          )}
        </span>
        {selected && (
          <span className={styles.selected}>
            {selectedBadge}
            <KelvoLineIcon kind="check" size={18} />
          </span>
        )}
      </span>
    </KelvoPressableRow>
  );
}
