/*
 * Renders the session's summary line from the controller's info and offline values. The pill
 * reduces both to one state, which picks its words, its dot and the moment it pops.
 */
import { useValue } from '../../../core/use_value';
import { TextSwap } from '../../../motion/content_swap';
import { PopScale } from '../../../motion/pop_scale';
import { useChanges } from '../../../motion/use_changes';
import { KelvoBreatheDot } from '../../../widgets/loaders/breathe_dot';
import type { ObserveInfoVm, WorkStatusController } from '../model/work_status_controller';
import styles from './info_row.module.css';

/** The session in a line: what the agent is at, how much it has done, for which project. */
export function InfoRow({ work }: { work: WorkStatusController }) {
  const info = useValue(work.info);
  const offline = useValue(work.offline);
  // This return must stay below the hooks, which React needs in the same order on each render.
  if (!info) return null;
  return (
    <div className={styles.row}>
      <StatusPill info={info} offline={offline} />
      <span className={styles.meta}>{info.metaText}</span>
      {info.projectName && <span className={styles.project}>{info.projectName}</span>}
    </div>
  );
}

type State = 'off' | 'busy' | 'ok';

function StatusPill({ info, offline }: { info: ObserveInfoVm; offline: boolean }) {
  // Offline outranks executing, so an agent lost in the middle of a turn does not look busy.
  const state: State = offline ? 'off' : info.executing ? 'busy' : 'ok';
  // As the key, the count remounts the pill and plays the pop on a new state; at 0 nothing plays.
  // A new busy label only swaps the text.
  const changes = useChanges(state);
  const words = { off: '离线', busy: info.label, ok: '在岗' }[state];
  return (
    <PopScale key={changes} play={changes > 0} className={styles.place}>
      <span className={styles.pill} data-state={state} data-testid={`pill-${state}`}>
        {state === 'busy' ? (
          <KelvoBreatheDot size={7} className={styles.busy} />
        ) : (
          <i className={styles.dot} />
        )}
        <TextSwap text={words} />
      </span>
    </PopScale>
  );
}
