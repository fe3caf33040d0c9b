/*
 * Draws one tool call as a row that is pressable as a whole: icon, label, raw name, a short status
 * and an arrow, with the failure reason below it. Pressing it calls onToggle, and the expanded
 * flag that comes back in the data opens the details. The status is cut down for the narrow row,
 * and the details hold the longer texts.
 */
import { FoldArrow, FoldReveal } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ObserveToolVm } from '../model/observe_rows';
import styles from './tool_row.module.css';

/** A tool that the agent uses or has used. A tap shows when, and what for. */
export function ToolRow({ tool, onToggle }: { tool: ObserveToolVm; onToggle: () => void }) {
  const { icon, label, rawName, status, errorText, expanded } = tool;
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      aria-expanded={expanded}
      onClick={onToggle}
    >
      <span className={styles.icon}>
        <ChatIcon kind={icon} size={16} />
      </span>
      <span className={styles.head}>
        <b className={styles.label}>{label}</b>
        <span className={styles.name}>{rawName}</span>
        <span className={styles.status} data-status={status}>
          {status === 'running' && <KelvoSpinLoader size={14} />}
          {shortStatus(tool)}
        </span>
        <span className={styles.arrow}>
          <FoldArrow open={expanded} turns={0.25}>
            <ChatIcon kind="chevRight" size={14} />
          </FoldArrow>
        </span>
      </span>
      {errorText && <span className={styles.error}>失败原因：{errorText}</span>}
      <FoldReveal open={expanded} dropWhenClosed className={styles.fold}>
        <span className={styles.details}>{detailsOf(tool)}</span>
      </FoldReveal>
    </Pressable>
  );
}

/** The row has room for the time that a tool takes or took, not for the words around it. */
function shortStatus({ status, statusText }: ObserveToolVm): string {
  // Keeps just the elapsed part: "运行中 · 已 12 秒" becomes "已 12 秒". A text without such a part is
  // shown whole.
  if (status === 'running') return /已\s*\d+\s*秒/.exec(statusText)?.[0] ?? statusText;
  // "完成 · 3 秒" becomes "3 秒"; a text that doesn't begin with that prefix stays as it is.
  if (status === 'ok') return statusText.replace(/^完成 · /, '');
  return status === 'unknown' ? '结果未知' : statusText;
}

function detailsOf({ startText, argsText, status, statusText, stateText }: ObserveToolVm): string {
  // For an unknown end the row shows only fixed words, so its full statusText has to appear here.
  const hasNoEnd = status === 'unknown' || status === 'stopped';
  const state = hasNoEnd ? `状态：${statusText}` : stateText;
  // Empty parts are dropped, so a tool without arguments gives two lines and no blank one between
  // them.
  return [startText, argsText, state].filter(Boolean).join('\n');
}
