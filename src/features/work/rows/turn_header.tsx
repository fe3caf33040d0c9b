/*
 * Draws the head of a turn: its number, its status as a mark with words, and below them the text
 * that set it off.
 */
import type { ReactNode } from 'react';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoBreatheDot } from '../../../widgets/loaders/breathe_dot';
import type { ObserveTurnHeaderVm, ObserveTurnStatus } from '../model/observe_rows';
import { StopGlyph } from './stop_glyph';
import styles from './turn_header.module.css';

/**
 * The Record type demands a mark for each status, so a new status won't compile until it has one
 * here.
 */
const marks: Readonly<Record<ObserveTurnStatus, ReactNode>> = {
  run: <KelvoBreatheDot size={7} className={styles.dot} />,
  ok: <KelvoLineIcon kind="check" size={14} />,
  fail: <KelvoLineIcon kind="alert" size={14} />,
  unknown: <KelvoLineIcon kind="clock" size={14} />,
  stopped: <StopGlyph size={6} />,
};

/** Which turn it is, how it goes, and what the agent was asked for. */
export function TurnHeader({ turn }: { turn: ObserveTurnHeaderVm }) {
  const { numText, triggerText, status, statusText } = turn;
  // A text that opens with "（" or "观测接入前" is a remark and stands bare. Anything else counts as the
  // words of a request and is quoted: 修一下导出 becomes “修一下导出”.
  const isAsked = !/^(（|观测接入前)/.test(triggerText);
  // With undefined React leaves data-asked out altogether.
  return (
    <div className={styles.header}>
      <div className={styles.line}>
        <span className={styles.number}>{numText}</span>
        <span className={styles.status} data-status={status}>
          {marks[status]}
          <span className={styles.words}>{statusText}</span>
        </span>
      </div>
      <p className={styles.trigger} data-asked={isAsked || undefined}>
        {isAsked ? `“${triggerText}”` : triggerText}
      </p>
    </div>
  );
}
