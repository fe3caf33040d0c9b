/*
 * Picks one of four faces for a paged list: a loading line, a failure line, a text for an empty
 * list, or the rows handed in as children. The pick follows the list's own loaded flag, items and
 * error, together with a local flag for a retry under way. The name of the face is also the token
 * of the fade around it.
 */
import { type ReactNode, useState } from 'react';
import { useIsShown } from '../../../../core/use_is_shown';
import { useRead } from '../../../../core/use_value';
import type { ProjectPagedList } from '../../../../data/project_paged_list';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { Pressable } from '../../../../motion/pressable';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import styles from './section_frame.module.css';

export interface ListFailure {
  readonly text: string;
  readonly icon: KelvoLineIconKind;
  /** It is no use to try again. */
  readonly final?: boolean;
}

/** A section's list, or the line that stands for it while there is none. */
export function ListBody<T>({
  list,
  loading,
  empty,
  failureOf,
  children,
}: {
  list: ProjectPagedList<T>;
  loading: string;
  empty: string;
  /**
   * Called only while the failure line stands, with the error that the list holds.
   */
  failureOf: (error: unknown) => ListFailure;
  children: ReactNode;
}) {
  const loaded = useRead(list, (list) => list.loaded);
  const isEmpty = useRead(list, (list) => list.items.length === 0);
  const error = useRead(list, (list) => list.error);
  const [retrying, setRetrying] = useState(false);
  const isShown = useIsShown();
  const retry = async () => {
    setRetrying(true);
    await list.refresh();
    // The refresh may outlast the section, so the flag is cleared only while it is shown.
    if (isShown()) setRetrying(false);
  };
  // During a retry the loading line stands even if the list still holds the old error.
  const unloaded = error === undefined || retrying ? 'load' : 'fail';
  // Once the list is loaded an error no longer counts: with three items and an error the state is
  // still 'data', and the rows stay.
  const state = loaded ? (isEmpty ? 'empty' : 'data') : unloaded;
  return (
    <ArriveFade arrive={false} token={state}>
      {state === 'load' && <LoadingLine text={loading} />}
      {state === 'fail' && <FailureLine {...failureOf(error)} onRetry={() => void retry()} />}
      {state === 'empty' && <div className={styles.status}>{empty}</div>}
      {state === 'data' && children}
    </ArriveFade>
  );
}

/** Keeps its place from the start, but shows only when the wait is long. */
function LoadingLine({ text }: { text: string }) {
  return (
    <div className={styles.status} role="status">
      <ArriveFade grace className={styles.waiting}>
        <KelvoSpinLoader size={14} stillOnReduce />
        {text}
      </ArriveFade>
    </div>
  );
}

function FailureLine({
  text,
  icon,
  final = false,
  onRetry,
}: ListFailure & { onRetry: () => void }) {
  // A final failure loses both the danger mark and the retry button. `|| undefined` takes the
  // attribute away, where a plain false would be written out as "false".
  return (
    <div className={styles.status} data-danger={!final || undefined}>
      <KelvoLineIcon kind={icon} size={14} />
      <span>{text}</span>
      {!final && (
        <Pressable kind="text" className={styles.retry} onClick={onRetry}>
          重试
        </Pressable>
      )}
    </div>
  );
}
