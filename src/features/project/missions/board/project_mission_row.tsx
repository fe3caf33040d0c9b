/*
 * Draws one mission as a single pressable row, and the placeholder that stands for such a row
 * during loading. The task figures are worked out once and feed the ring, the count, the last line
 * and the spoken label, so these agree. The visible texts are hidden from screen readers, because
 * the label of the row speaks for them. People are asked for by id, and a general word stands in
 * for a name until it is known.
 */
import { useToday } from '../../../../core/use_today';
import { TextSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import type { MissionView } from '../../../../protocol/mission';
import * as ProjectSwarmMarks from '../../../../widgets/cards/project_swarm_marks';
import type { Person } from '../../../../widgets/chat_row/person_avatar';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { PersonPicture } from '../../cards/person_picture';
import { ProjectProgressRing } from '../../marks/project_progress_ring';
import * as ProjectMissionLogic from '../project_mission_logic';
import styles from './project_mission_row.module.css';

/** A mission in the list of a project's missions. */
export function ProjectMissionRow({
  mission,
  personOf,
  divided,
  onOpen,
}: {
  mission: MissionView;
  /** Undefined while nobody knows the name. */
  personOf: (memberId: string) => Person | undefined;
  /**
   * False for the first row, which has none above it. It is passed on as undefined, since React
   * would write out `data-divided="false"`, and a style selector for the bare attribute matches
   * that too.
   */
  divided: boolean;
  onOpen: (missionId: string) => void;
}) {
  const { missionId, name, status, swarm, initiatorType, initiatorId, coordinatorAgentId } =
    mission;
  const stats = ProjectMissionLogic.stats(mission.taskCounts);
  const today = useToday();
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      aria-label={ProjectMissionLogic.rowSemantics(mission, stats)}
      data-divided={divided || undefined}
      data-testid={`mission-row-${missionId}`}
      onClick={() => onOpen(missionId)}
    >
      <Lead status={status} fraction={stats.fraction} />
      <span className={styles.texts} aria-hidden>
        <span className={styles.first}>
          <span className={styles.name} data-cancelled={status === 'cancelled' || undefined}>
            {name}
          </span>
          <ProjectSwarmMarks.Swarm on={swarm} />
          <TextSwap text={ProjectMissionLogic.countText(stats)} className={styles.count} />
        </span>
        <span className={styles.people}>
          发起
          <Somebody
            id={initiatorId}
            known={personOf(initiatorId)}
            isAgent={initiatorType === 'agent'}
          />
          <KelvoLineIcon kind="arrowRight" size={12} />
          协调
          <Somebody id={coordinatorAgentId} known={personOf(coordinatorAgentId)} isAgent />
        </span>
        <span className={styles.meta}>{ProjectMissionLogic.rowMeta(mission, stats, today)}</span>
      </span>
    </Pressable>
  );
}

/**
 * Only the two ended statuses get a disc: a check for 'completed', a cross for 'cancelled'. Any
 * other status, also one this code does not know, falls to the ring with the share of the tasks.
 */
function Lead({ status, fraction }: { status: string; fraction: number }) {
  if (status !== 'completed' && status !== 'cancelled') {
    return <ProjectProgressRing size={28} value={fraction} className={styles.lead} />;
  }
  return (
    <span className={`${styles.lead} ${styles.disc}`} data-status={status}>
      <KelvoLineIcon kind={status === 'completed' ? 'check' : 'circleX'} size={16} />
    </span>
  );
}

function Somebody({
  id,
  known,
  isAgent,
}: {
  id: string;
  known: Person | undefined;
  /**
   * Comes from the mission and not from `known`, so the picture and the word fit before the person
   * is found: an unknown agent reads 数字同事, an unknown human 成员. The coordinator is taken for an
   * agent in every case.
   */
  isAgent: boolean;
}) {
  const name = known?.name ?? (isAgent ? '数字同事' : '成员');
  return (
    <>
      <PersonPicture person={{ id, name, isAgent, avatarUrl: known?.avatar }} size={16} />
      <span className={styles.person}>{name}</span>
    </>
  );
}

/**
 * Its elements are empty and serve the styles alone; the list around the rows says that something
 * is loading.
 */
export function ProjectMissionSkeletonRow() {
  return (
    <div className={styles.skeleton}>
      <i />
      <b />
    </div>
  );
}
