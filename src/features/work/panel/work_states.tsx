/*
 * Draws what fills the panel when there are no rows: a spinner, a text with or without a retry
 * button, or the idle notice. The states with words share one wrapper that fades them in.
 */
import type { ReactNode } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ObserveBodyVm } from '../model/work_status_controller';
import styles from './work_states.module.css';

/** What stands in place of the rows while there are none: a wait, a word, or a failure with a way out. */
export function WorkHint({
  hint: { text, loading, withRetry },
  onRetry,
}: {
  hint: Extract<ObserveBodyVm, { mode: 'hint' }>;
  onRetry: () => void;
}) {
  // Loading goes first, so `withRetry` has no effect during a wait, and the text serves only as
  // the label for assistive technology.
  if (loading) {
    return (
      <div className={styles.wait} role="status" aria-label={text}>
        <ArriveFade grace>
          <KelvoSpinLoader size={24} />
        </ArriveFade>
      </div>
    );
  }
  // With the text as key, a new hint mounts afresh and fades in; otherwise its words would change
  // in place.
  return (
    <State key={text}>
      {withRetry && (
        <span className={styles.icon} data-failed>
          <KelvoLineIcon kind="alert" size={26} />
        </span>
      )}
      <p>{text}</p>
      {withRetry && (
        <Pressable kind="chrome" className={styles.retry} onClick={onRetry}>
          重试
        </Pressable>
      )}
    </State>
  );
}

export function WorkIdle() {
  return (
    <State>
      <span className={styles.icon}>
        <KelvoLineIcon kind="pulse" size={26} />
      </span>
      <p className={styles.title}>当前会话没有进行中的工作</p>
    </State>
  );
}

function State({ children }: { children: ReactNode }) {
  return <ArriveFade className={styles.state}>{children}</ArriveFade>;
}
