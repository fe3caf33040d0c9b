import { duration } from '../../../data/people/background_work_text';
import { Pressable } from '../../../motion/pressable';
import { useElapsed } from '../clock/use_elapsed';
import * as ProjectFlowText from '../rules/project_flow_text';
import styles from './project_card_ask.module.css';

/** The question that a running task waits on. */
export interface ProjectCardAsk {
  /** Who is asked. */
  readonly word: string;
  /** It is the member's to answer, or anybody's. */
  readonly highlight: boolean;
  /** On one line; absent when the member sees it elsewhere. */
  readonly question?: string;
  readonly askedSince?: number;
  readonly workedMs?: number;
  /** The member may answer in place of the coordinator. */
  readonly onTakeOver?: () => void;
}

/** In place of the status of a task that waits for an answer. */
export function ProjectAskPill({ text, highlight }: { text: string; highlight: boolean }) {
  return (
    <span
      className={styles.pill}
      data-highlight={highlight || undefined}
      data-testid="task-card-ask-pill"
    >
      <i>?</i>
      <span>{text}</span>
    </span>
  );
}

/** The question of a task on its card, and since when it waits. */
export function ProjectAskLines({ ask }: { ask: ProjectCardAsk }) {
  const { question, onTakeOver } = ask;
  return (
    <div className={styles.lines} data-testid="task-card-ask">
      <AskTime ask={ask} />
      <div className={styles.row}>
        <span className={styles.question} aria-hidden>
          问：{question}
        </span>
        {onTakeOver && (
          <Pressable
            kind="text"
            className={styles.takeOver}
            data-testid="task-card-take-over"
            onClick={onTakeOver}
          >
            我来答
          </Pressable>
        )}
      </div>
    </div>
  );
}

function AskTime({ ask: { askedSince, workedMs } }: { ask: ProjectCardAsk }) {
  const waitedMs = useElapsed(askedSince === undefined ? undefined : { workedAt: askedSince });
  const parts = [
    waitedMs !== undefined && ProjectFlowText.waited(waitedMs),
    workedMs !== undefined && `已做 ${duration(workedMs)}`,
  ].filter(Boolean);
  if (parts.length === 0) return null;
  return (
    <div className={styles.time} data-testid="task-card-ask-clock" aria-hidden>
      {parts.join(' · ')}
    </div>
  );
}
