/*
 * Lists the runners of a folded mission inside a single button, one line each with picture, name,
 * short title and a tail. The tail is a component of its own because it uses a hook for the
 * elapsed time, which cannot be called in a loop over a changing list.
 */
import { Pressable } from '../../../../motion/pressable';
import { PersonPicture } from '../../cards/person_picture';
import * as ProjectLiveText from '../../cards/project_live_text';
import { useElapsed } from '../../clock/use_elapsed';
import styles from './mission_runners.module.css';
import { type ProjectRunnerLine, tailOf } from './runner_line';

/** Who works on the tasks of a folded mission. A tap unfolds it. */
export function ProjectMissionRunners({
  runners,
  onTap,
}: {
  runners: readonly ProjectRunnerLine[];
  onTap: () => void;
}) {
  // Among lines with worked time, only the first is drawn with its word; lines without worked time
  // all keep theirs.
  const firstAtWork = runners.find(({ worked }) => worked);
  return (
    <div className={styles.place}>
      <Pressable
        kind="chrome"
        delayed
        className={styles.runners}
        aria-label="展开"
        data-testid="lane-runners"
        onClick={onTap}
      >
        {runners.map((line) => (
          <span key={line.taskId} className={styles.runner} data-testid={`runner:${line.taskId}`}>
            <PersonPicture person={line.person} size={20} />
            <span className={styles.name}>{line.person?.name ?? '未指派'}</span>
            <span className={styles.title}>{ProjectLiveText.shortTitle(line.title)}</span>
            <Tail line={line} withWord={!line.worked || line === firstAtWork} />
          </span>
        ))}
      </Pressable>
    </div>
  );
}

function Tail({ line, withWord }: { line: ProjectRunnerLine; withWord: boolean }) {
  const { since, worked, tone } = line;
  const beforeMs = worked?.beforeMs ?? 0;
  // Without a start no clock is asked for, and the time worked before stands as it is. With one,
  // that time is passed as the base, and it also fills in if the hook returns nothing.
  const ms = useElapsed(since === undefined ? undefined : { workedAt: since, baseMs: beforeMs });
  return (
    <span className={styles.tail} data-tone={tone} data-testid="runner-tail">
      {tailOf(line, { ms: ms ?? beforeMs, withWord })}
    </span>
  );
}
