/*
 * Shows a conversation at one of three densities. The avatar density goes to a cell with a button
 * of its own; the other two lay out their contents inside a shared button, which turns the view
 * model's state into attributes for the stylesheet. Nothing here keeps state: what a row shows
 * follows from its view model and props.
 */
import type { ReactNode } from 'react';
import { ContentSwap } from '../../motion/content_swap';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoThinkWave } from '../loaders/think_wave';
import { MarkedText } from '../rows/marked_text';
import { AvatarCell } from './avatar_cell';
import type { ChatListDensity } from './chat_list_density';
import styles from './chat_row.module.css';
import {
  DecisionBadge,
  MiniDecisionBadge,
  spokenMarksOf,
  UnreadBadge,
  unreadOf,
} from './chat_row_badges';
import { ChatRowTags } from './chat_row_tags';
import type { ChatRowVm } from './chat_row_vm';
import type { AvatarPicture } from './group_mosaic';
import { RowAvatar } from './row_avatar';

interface RowProps {
  vm: ChatRowVm;
  onClick?: () => void;
  /** Makes the pictures of the avatar. */
  picture?: AvatarPicture;
  /** What of the title stands out. */
  query?: string;
  /** Replaces the preview. */
  preview?: ReactNode;
  /** It cannot be chosen. */
  dimmed?: boolean;
}

/**
 * One conversation: with its last message, with its name only, or just its avatar. The class around it may set
 * `--row-base`, the colour of what it lies on.
 */
export function KelvoChatRow({
  density = 'full',
  ...row
}: { density?: ChatListDensity } & RowProps) {
  // The cell reads only `vm`, `picture` and `onClick`; a query, a preview or `dimmed` changes
  // nothing at this density.
  if (density === 'avatar') return <AvatarCell {...row} />;
  return density === 'full' ? <FullRow {...row} /> : <CompactRow {...row} />;
}

/**
 * The second line swaps by a key made of `thinking` and the prefix, so a new preview text under
 * the same key replaces the old one without a swap. A `preview` from the caller takes the place of
 * the text only: prefix, wave and clock stay before it. An empty string counts as a preview too,
 * because `??` falls back only on null and undefined.
 */
function FullRow({ preview, ...row }: RowProps) {
  const { vm } = row;
  return (
    <RowButton {...row} density="full">
      <RowAvatar vm={vm} size={48} picture={row.picture} className={styles.avatar} />
      <span className={styles.texts}>
        <span className={styles.line}>
          <Title text={vm.title} query={row.query} />
          <ChatRowTags vm={vm} inverted={vm.isSelected} />
          {vm.pinned && (
            <span className={styles.mark}>
              <KelvoLineIcon kind="pin" size={13} />
            </span>
          )}
          {vm.time && <span className={styles.time}>{vm.time}</span>}
        </span>
        <span className={styles.line}>
          <ContentSwap swapKey={`${vm.thinking} ${vm.previewPrefix}`} className={styles.previews}>
            <div className={styles.preview}>
              {vm.previewPrefix && <b className={styles.prefix}>{vm.previewPrefix} </b>}
              {vm.thinking && (
                <span className={styles.wave}>
                  <KelvoThinkWave />
                </span>
              )}
              {vm.busyElsewhere && <KelvoLineIcon kind="clock" size={14} />}
              {preview ?? vm.preview}
            </div>
          </ContentSwap>
          {vm.muted && (
            <span className={styles.mark}>
              <KelvoLineIcon kind="bellOff" size={14} />
            </span>
          )}
          <DecisionBadge vm={vm} />
          <UnreadBadge vm={vm} />
        </span>
      </span>
    </RowButton>
  );
}

/**
 * There is no preview here, so of its prefix only a mention survives, as a bare "@" before the
 * title.
 */
function CompactRow(row: RowProps) {
  const { vm } = row;
  // A count of 99 still leaves room for the full decision badge; from 100 on, which is written
  // "99+", the mini one stands in.
  const crowded = unreadOf(vm) > 99;
  return (
    <RowButton {...row} density="compact">
      <RowAvatar vm={vm} size={40} picture={row.picture} className={styles.avatar} />
      {vm.previewPrefix?.includes('@我') && <b className={styles.mention}>@</b>}
      <Title text={vm.title} query={row.query} />
      <span className={styles.badges}>
        {crowded ? <MiniDecisionBadge vm={vm} /> : <DecisionBadge vm={vm} />}
        <UnreadBadge vm={vm} />
      </span>
    </RowButton>
  );
}

/**
 * The button has no label of its own, so its accessible name comes from its children. The marks
 * follow them as an image with a label, which puts them last: "… 已置顶，3 条未读". `|| undefined` leaves
 * an attribute out; React would write a false `data-` value as "false", and a selector that asks
 * only for the attribute would match it.
 */
function RowButton({
  vm,
  density,
  dimmed,
  onClick,
  children,
}: RowProps & { density: ChatListDensity; children: ReactNode }) {
  const marks = spokenMarksOf(vm);
  return (
    <Pressable
      kind="chrome"
      className={styles.row}
      onClick={onClick}
      aria-current={vm.isSelected || undefined}
      data-density={density}
      data-selected={vm.isSelected || undefined}
      data-pinned={vm.pinned || undefined}
      data-pin-end={vm.pinEnd || undefined}
      data-divided={vm.divider !== 'none' || undefined}
      data-dimmed={dimmed || undefined}
    >
      {children}
      {marks && <span role="img" aria-label={marks} className={styles.spoken} />}
    </Pressable>
  );
}

/**
 * An absent or empty query leaves the title as plain text.
 */
function Title({ text, query }: { text: string; query?: string }) {
  return (
    <span className={styles.title}>
      {query ? <MarkedText query={query}>{text}</MarkedText> : text}
    </span>
  );
}
