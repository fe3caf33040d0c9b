/*
 * Draws a conversation as a single button that holds a tile with the avatar and two badges. With
 * no text in view, the button's label carries the title, the marks and the open decisions in
 * words. Selection and pinning come from the view model and go out as attributes, which are absent
 * rather than "false" when they don't apply.
 */
import { useMotionReduce } from '../../motion/motion_scope';
import { Pressable } from '../../motion/pressable';
import { decisionLabel } from '../controls/decision_mark';
import styles from './avatar_cell.module.css';
import { MiniDecisionBadge, spokenMarksOf, UnreadBadge } from './chat_row_badges';
import type { ChatRowVm } from './chat_row_vm';
import type { AvatarPicture } from './group_mosaic';
import { RowAvatar } from './row_avatar';

/** A conversation as nothing but its avatar, with the badges on it. */
export function AvatarCell({
  vm,
  picture,
  onClick,
}: {
  vm: ChatRowVm;
  picture?: AvatarPicture;
  onClick?: () => void;
}) {
  const reduce = useMotionReduce();
  return (
    <Pressable
      kind="chrome"
      className={styles.cell}
      onClick={onClick}
      aria-label={labelOf(vm)}
      aria-current={vm.isSelected || undefined}
      data-pinned={vm.pinned || undefined}
      data-pin-end={vm.pinEnd || undefined}
    >
      <span
        className={styles.tile}
        data-testid={`avatar-slot-${vm.key}`}
        data-selected={vm.isSelected || undefined}
        data-still={reduce || undefined}
      >
        <span className={styles.badged}>
          <RowAvatar vm={vm} size={48} picture={picture} />
          <MiniDecisionBadge vm={vm} className={styles.decisions} />
          <UnreadBadge vm={vm} small className={styles.unread} />
        </span>
      </span>
    </Pressable>
  );
}

/** What a screen reader says in place of all that the wider rows show. */
function labelOf(vm: ChatRowVm): string {
  // With no open decisions this is `false`, which the filter below drops together with empty
  // marks, so no stray "，" is left. Muted and with 120 decisions, "Alpha alpha" reads "Alpha
  // alpha，已免打扰，120 件等你定".
  const decisions = vm.openDecisions > 0 && decisionLabel(vm.openDecisions);
  return [vm.title, spokenMarksOf(vm), decisions].filter(Boolean).join('，');
}
