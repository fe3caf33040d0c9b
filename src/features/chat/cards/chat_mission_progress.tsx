/*
 * Turns the tasks of a mission into a bar and a line of text. A complete card is counted on the
 * spot; a partial one reads numbers from the store that ChatMissionCard has asked to fetch them.
 * Both ways end in the same Bar, which also copes with having no numbers yet.
 */
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useMotionReduce } from '../../../motion/motion_scope';
import type { MissionCardPayload } from '../../../protocol/card_payloads';
import * as ProjectMissionLogic from '../../project/missions/project_mission_logic';
import styles from './chat_mission_card.module.css';

/** How much of the mission is done. A card without all of its tasks cannot tell by itself. */
export function MissionProgress({ card }: { card: MissionCardPayload }) {
  // Without a total the card is taken as complete, so the next check fails and its own tasks are
  // counted.
  const { missionId, tasks, taskTotal: total = tasks.length } = card;
  if (tasks.length < total) return <FetchedProgress missionId={missionId} />;
  // Counts every task on the card, including those for which the list has no room.
  const numberOf = (status: string) => tasks.filter((task) => task.status === status).length;
  const done = numberOf('done');
  const cancelled = numberOf('cancelled');
  return <Bar stats={ProjectMissionLogic.statsOf({ total, done, cancelled })} />;
}

/** Empty until the numbers have come. */
function FetchedProgress({ missionId }: { missionId: string }) {
  const store = useProvider(DataProviders.missionCardCounts);
  const counts = useRead(store, (store) => store.latest(missionId));
  return <Bar stats={counts && ProjectMissionLogic.stats(counts)} />;
}

/**
 * Without stats the track stays at 0% and has no text beside it; a fraction of 0.25 gives a width
 * of 25%.
 */
function Bar({ stats }: { stats: ProjectMissionLogic.MissionStats | undefined }) {
  const reduce = useMotionReduce();
  return (
    <div className={styles.progress}>
      <div className={styles.track}>
        <div
          className={styles.done}
          style={{ width: `${(stats?.fraction ?? 0) * 100}%` }}
          data-reduce={reduce || undefined}
        />
      </div>
      {stats && ProjectMissionLogic.countText(stats)}
    </div>
  );
}
