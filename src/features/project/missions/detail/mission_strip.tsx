/*
 * Draws the overview grid of a mission: its status, its progress, who started it and who
 * coordinates it. The status line is worked out from the detail, the member, the names and the
 * current estimate, so that cell changes when the controller's estimate does, even if the mission
 * itself has not. Where the line has no word or note of its own, the plain texts for the mission's
 * status fill in. The other cells take their figures and people directly from the detail.
 */
import { useToday } from '../../../../core/use_today';
import { useValue } from '../../../../core/use_value';
import { ContentSwap, TextSwap } from '../../../../motion/content_swap';
import type { MissionView } from '../../../../protocol/mission';
import { KelvoTag } from '../../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { PersonPicture } from '../../cards/person_picture';
import { useElapsed } from '../../clock/use_elapsed';
import { ProjectOverviewCell, ProjectOverviewGrid } from '../../marks/project_overview_grid';
import { ProjectProgressRing } from '../../marks/project_progress_ring';
import type { ProjectPerson } from '../../people/project_people';
import * as ProjectFlowText from '../../rules/project_flow_text';
import type { MissionStatusLine } from '../project_mission_flow_text';
import * as ProjectMissionLogic from '../project_mission_logic';
import { statusLineOf } from './mission_facts';
import type { MissionPartProps } from './mission_part';
import styles from './mission_strip.module.css';
import { useMissionNames } from './use_mission_names';

/** How the mission stands, and whose it is. */
export function MissionStrip({ controller, detail }: MissionPartProps) {
  const { mission, counts } = detail;
  const names = useMissionNames(controller);
  const eta = useValue(controller.eta);
  const today = useToday();
  const line = statusLineOf({ detail, memberId: controller.memberId, names }, eta, today);
  // An initiator may be a member or an agent, and this tells the name lookup which; the
  // coordinator is looked up as an agent in every case.
  const isByAgent = mission.initiatorType === 'agent';
  return (
    <ProjectOverviewGrid label="概况">
      <StatusCell mission={mission} line={line} />
      <ProgressCell stats={ProjectMissionLogic.stats(counts)} />
      <PersonCell label="发起人" person={names.personOf(mission.initiatorId, isByAgent)} />
      <PersonCell label="协调者" person={names.personOf(mission.coordinatorAgentId, true)} />
    </ProjectOverviewGrid>
  );
}

function StatusCell({ mission, line }: { mission: MissionView; line: MissionStatusLine }) {
  const { status } = mission;
  // The default note applies only when the line leaves it undefined. A value means that the line
  // has its own word for the state, which the mark takes as waiting.
  const { value, note = ProjectMissionLogic.statusNote(mission), waitedSince } = line;
  // The key of the value holds the status and whether there is a word of its own, not the word
  // itself. Going from 'active:false' to 'active:true' is thus a swap, while one waiting word
  // replacing another is not. The note is keyed by its text, and gives way altogether to the
  // waiting time when there is one.
  return (
    <ProjectOverviewCell
      testId="mission-cell-status"
      label="状态"
      value={
        <ContentSwap swapKey={`${status}:${value !== undefined}`}>
          <div className={styles.value}>
            <StatusMark status={status} waits={value !== undefined} />
            <span className={styles.word}>{value ?? ProjectMissionLogic.statusText(status)}</span>
          </div>
        </ContentSwap>
      }
      note={
        waitedSince === undefined ? (
          <ContentSwap swapKey={note}>
            <div className={styles.note}>{note}</div>
          </ContentSwap>
        ) : (
          <Waited since={waitedSince} />
        )
      }
    />
  );
}

function StatusMark({ status, waits }: { status: string; waits: boolean }) {
  // A cancelled mission is told by its word alone.
  if (status === 'cancelled') return null;
  if (status === 'active' && !waits) return <span className={styles.running} />;
  // What is left is a completed mission, with a check, or one that stands still, with a pause: an
  // active mission that waits ends up here too.
  return (
    <span className={styles.mark} data-done={status === 'completed' || undefined}>
      <KelvoLineIcon kind={status === 'completed' ? 'check' : 'pause'} size={16} />
    </span>
  );
}

function Waited({ since }: { since: number }) {
  // Kept in a component of its own because a hook can't be called conditionally: the elapsed time
  // is followed only while there is a moment to count from.
  const ms = useElapsed({ workedAt: since });
  return (
    <div data-testid="mission-status-waited">
      <TextSwap text={ProjectFlowText.waited(ms)} />
    </div>
  );
}

function ProgressCell({ stats }: { stats: ProjectMissionLogic.MissionStats }) {
  // A mission without tasks has no share to draw, so the ring is left out and the text stands
  // alone.
  return (
    <ProjectOverviewCell
      testId="mission-cell-progress"
      label="进度"
      value={
        <div className={styles.value}>
          {stats.total > 0 && <ProjectProgressRing size={16} value={stats.fraction} />}
          <TextSwap text={ProjectMissionLogic.progressValue(stats)} className={styles.word} />
        </div>
      }
      note={<TextSwap text={ProjectMissionLogic.progressNote(stats)} />}
    />
  );
}

function PersonCell({ label, person }: { label: string; person: ProjectPerson }) {
  // The tag follows the person that the lookup returned, not the label, so an agent that started
  // the mission is marked like the coordinator.
  return (
    <ProjectOverviewCell
      label={label}
      value={
        <div className={styles.value}>
          <PersonPicture person={person} size={20} />
          <span className={styles.word}>{person.name}</span>
        </div>
      }
      note={
        person.isAgent ? (
          <span className={styles.tag}>
            <KelvoTag label="Agent" />
          </span>
        ) : (
          '成员'
        )
      }
    />
  );
}
