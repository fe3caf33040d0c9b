import type { ReactNode } from 'react';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoBreatheDot } from '../loaders/breathe_dot';
import styles from './chat_card_status.module.css';
import './chat_card_tokens.css';

/** Something runs. */
export function ChatRunDot({ size }: { size: number }) {
  return (
    <span className={styles.run}>
      <KelvoBreatheDot size={size} />
    </span>
  );
}

interface StatusPillProps {
  /** "todo", "queued", "in_progress", "done" or "cancelled"; any other word reads as "todo". */
  status: string;
  compact?: boolean;
  /** Of what runs: it waits for somebody's answer. */
  waiting?: boolean;
  /** Of what runs: it began by itself. */
  autoStarted?: boolean;
  /** Of what is queued: its place. */
  queueBadge?: number;
  /** Of what is to do: how many others must be done first. */
  blockedCount?: number;
  /** In place of "已完成". */
  doneLabel?: string;
}

/** How far a task is. */
export function StatusPill({
  status,
  compact = false,
  waiting,
  autoStarted,
  queueBadge,
  blockedCount = 0,
  doneLabel = compact ? '完成' : '已完成',
}: StatusPillProps) {
  const iconSize = compact ? 10 : 11;
  switch (status) {
    case 'done':
      return (
        <Pill look="done" compact={compact} text={doneLabel}>
          <KelvoLineIcon kind="check" size={iconSize + 1} />
        </Pill>
      );
    case 'cancelled':
      return <Pill look="cancelled" compact={compact} text="已取消" />;
    case 'in_progress':
      return waiting ? (
        <Pill look="waiting" compact={compact} text="待输入">
          <i>?</i>
        </Pill>
      ) : (
        <Pill look="running" compact={compact} text="进行中">
          {autoStarted && <KelvoLineIcon kind="zap" size={iconSize} />}
          <ChatRunDot size={compact ? 6 : 7} />
        </Pill>
      );
    case 'queued':
      return (
        <Pill look="queued" compact={compact} text="排队中">
          {queueBadge !== undefined && <i>{queueBadge}</i>}
        </Pill>
      );
    default:
      return blockedCount < 1 ? (
        <Pill look="quiet" compact={compact} text="待办" />
      ) : (
        <Pill look="quiet" compact={compact} text={`待 ${blockedCount} 项依赖`}>
          <KelvoLineIcon kind="lock" size={iconSize} />
        </Pill>
      );
  }
}

function Pill({
  look,
  compact,
  text,
  children,
}: {
  look: 'done' | 'cancelled' | 'waiting' | 'running' | 'queued' | 'quiet';
  compact: boolean;
  text: string;
  /** Stands before the text; an `<i>` is a disc. */
  children?: ReactNode;
}) {
  return (
    <span className={styles.pill} data-look={look} data-compact={compact || undefined}>
      {children}
      <span>{text}</span>
    </span>
  );
}
