import { MotionBadge } from '../../motion/motion_badge';
import { countText } from '../controls/count_text';
import { decisionLabel, KelvoDecisionMark } from '../controls/decision_mark';
import styles from './chat_row_badges.module.css';
import type { ChatRowVm } from './chat_row_vm';

/** The number of a `num` badge; "99+" counts as 100. */
export function unreadOf({ badge, badgeText }: ChatRowVm): number {
  return badge === 'num' ? Number(badgeText) || 100 : 0;
}

/** What a screen reader says in place of what only a number, a sign or a colour tells. */
export function spokenMarksOf(vm: ChatRowVm): string {
  return [
    vm.pinned && '已置顶',
    vm.badge === 'num' && `${vm.badgeText} 条未读`,
    vm.badge === 'dot' && '免打扰有未读',
    vm.muted && vm.badge !== 'dot' && '已免打扰',
  ]
    .filter(Boolean)
    .join('，');
}

/** How many messages are unread, or a dot for a muted chat. */
export function UnreadBadge({
  vm,
  small,
  className,
}: {
  vm: ChatRowVm;
  small?: boolean;
  className?: string;
}) {
  const look = { 'data-inverted': vm.isSelected || undefined, 'data-small': small || undefined };
  return (
    <>
      <MotionBadge count={unreadOf(vm)} className={className}>
        {(count) => (
          <span {...look} className={styles.count} aria-hidden>
            {countText(count)}
          </span>
        )}
      </MotionBadge>
      <MotionBadge count={Number(vm.badge === 'dot')} steady className={className}>
        {() => <span {...look} className={styles.dot} />}
      </MotionBadge>
    </>
  );
}

export function DecisionBadge({ vm }: { vm: ChatRowVm }) {
  return (
    <MotionBadge count={vm.openDecisions}>
      {(count) => (
        <span className={styles.decisions}>
          <KelvoDecisionMark count={count} size="row" inverted={vm.isSelected} />
        </span>
      )}
    </MotionBadge>
  );
}

/** Where there is no room for their number. */
export function MiniDecisionBadge({ vm, className }: { vm: ChatRowVm; className?: string }) {
  return (
    <MotionBadge count={vm.openDecisions} steady className={className}>
      {(count) => (
        <span
          role="img"
          aria-label={decisionLabel(count)}
          className={styles.mini}
          data-inverted={vm.isSelected || undefined}
        >
          ?
        </span>
      )}
    </MotionBadge>
  );
}
