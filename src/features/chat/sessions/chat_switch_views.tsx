/*
 * Holds the shared look of the sheets that switch device or session: a head, a card of rows, the
 * row itself and two tiles for its leading edge. They keep no choice of their own; the caller says
 * which row is selected and hears of a tap through onClick. Flags reach the stylesheet as data
 * attributes, and false is turned into undefined because React would otherwise write the text
 * "false" and leave the attribute in place.
 */
import { Children, type ReactNode } from 'react';
import * as GlyphUtil from '../../../core/glyph_util';
import { usePage } from '../../../motion/pages/page_context';
import { useRestedTaps } from '../../../motion/pages/rested_taps';
import { Pressable } from '../../../motion/pressable';
import { countText } from '../../../widgets/controls/count_text';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './chat_switch_views.module.css';
import { tileColourOf } from './session_rows';

/** The title of a sheet that offers a choice, and at its side the way out; a popover needs none. */
export function ChatSwitchHead({ title, popover }: { title: string; popover: boolean }) {
  // Without a page around it the close button does nothing.
  const page = usePage();
  const { compactLandscape } = useOverlayFrame();
  return (
    <div
      className={styles.head}
      data-popover={popover || undefined}
      data-compact={compactLandscape || undefined}
    >
      {!popover && (
        <Pressable
          kind="chrome"
          className={styles.close}
          aria-label="关闭"
          onClick={() => page?.maybePop()}
        >
          <KelvoLineIcon kind="x" size={20} />
        </Pressable>
      )}
      <h2>{title}</h2>
    </div>
  );
}

/** The rows to choose from, on one card. */
export function ChatSwitchGroup({ popover, children }: { popover: boolean; children: ReactNode }) {
  const solid = useReduceTransparency();
  const restedTaps = useRestedTaps();
  // Children.map gives each li the key of its row, so rows keep their identity when the list
  // changes. A null child would still get an li, an empty one.
  return (
    <ul
      ref={restedTaps}
      className={styles.group}
      data-popover={popover || undefined}
      data-solid={solid || undefined}
    >
      {Children.map(children, (row) => (
        <li className={styles.item}>{row}</li>
      ))}
    </ul>
  );
}

export function ChatSwitchRow({
  leading,
  title,
  tag,
  subtitle,
  selected = false,
  unread = 0,
  muted = false,
  onClick,
}: {
  /** 32 by 32. */
  leading: ReactNode;
  title: string;
  tag?: ReactNode;
  subtitle?: string;
  selected?: boolean;
  unread?: number;
  /** Can be chosen, but little is to be had there now. */
  muted?: boolean;
  onClick: () => void;
}) {
  // The check takes the place of the count, so a selected row shows no unread number even when one
  // is passed. Comparing unread with 0 also keeps React from printing a bare 0.
  return (
    <Pressable
      kind="chrome"
      className={styles.row}
      aria-current={selected || undefined}
      onClick={onClick}
    >
      {leading}
      <span className={styles.words}>
        <span className={styles.title} data-muted={muted || undefined}>
          <span>{title}</span>
          {tag}
        </span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      {selected ? (
        <span className={styles.check}>
          <KelvoLineIcon kind="check" size={20} />
        </span>
      ) : (
        unread > 0 && <span className={styles.unread}>{countText(unread)}</span>
      )}
    </Pressable>
  );
}

/** Stands for the session of a project, or for the everyday one. */
export function ChatSessionTile({
  project,
}: {
  project?: { readonly id: string; readonly name: string };
}) {
  if (!project) {
    return (
      <span className={styles.tile}>
        <KelvoLineIcon kind="chat" size={18} />
      </span>
    );
  }
  // The glyph is hidden from screen readers, as a letter alone would tell them little. A name that
  // yields no glyph shows a question mark.
  return (
    <span
      className={styles.tile}
      style={{ background: tileColourOf(project.id) }}
      data-project
      aria-hidden
    >
      {GlyphUtil.glyphOf(project.name) || '?'}
    </span>
  );
}

/**
 * Without the online flag the tile carries no mark at all, as in the menu that asks for the kind
 * of switch.
 */
export function ChatDeviceTile({ online = false }: { online?: boolean }) {
  return (
    <span className={styles.tile} data-online={online || undefined}>
      <KelvoLineIcon kind="monitor" size={18} />
    </span>
  );
}
