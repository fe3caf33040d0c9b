/*
 * Lays out the whole page of a mission and decides which sections it has and in what order. Two
 * facts shape it: whether the mission is rich, which moves the summary, and whether it has a time
 * ledger, which decides how times and usage are split. The sections share one controller and
 * detail, while the acts go only to those that can change the mission. Optional sections sit in a
 * TaskPlace, which is given undefined when there is nothing to show.
 */
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { usePageStack } from '../../../../motion/pages/page_context';
import type { MissionView } from '../../../../protocol/mission';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { projectOpener } from '../../project_opener';
import { ProjectArtifactSection } from '../../task/flow/project_artifact_section';
import { ProjectTimeSection } from '../../task/flow/project_time_section';
import { ProjectReworkRows } from '../../task/flow/rework_rows';
import { missionFoot } from '../../task/flow/time_rows';
import { TaskPlace } from '../../task/task_place';
import { MissionAnswers } from './mission_answers';
import { MissionEnd } from './mission_end';
import { isRich } from './mission_facts';
import { MissionHead } from './mission_head';
import type { MissionPartProps } from './mission_part';
import { ProjectMissionStats, ProjectMissionUsage } from './mission_stats';
import { MissionStrip } from './mission_strip';
import { MissionTaskTree } from './mission_task_tree';
import { MissionGoal, MissionSummary } from './mission_texts';
import { MissionWrapup } from './mission_wrapup';
import { useMayEnd } from './use_may_end';
import type { MissionActs } from './use_mission_acts';

/** A mission from top to bottom. */
export function MissionSections({ acts, ...part }: MissionPartProps & { acts: MissionActs }) {
  // The acts are taken out here so that spreading part hands the other sections just the
  // controller and the detail.
  const { controller, detail } = part;
  const { home, projectId } = controller;
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  // Shared by the rework rows and the answers, so both open a task on the same page stack and in
  // the same project.
  const onOpen = (taskId: string) => opener.task(stack, projectId, taskId);
  // Undefined while home has not loaded, which leaves the answers out just as false does.
  const tellsAnswers = useValue(home)?.hasToday;
  const { status, artifacts, timeLedger, stats } = detail.mission;
  // The summary is placed twice below under opposite conditions, so it is drawn from one place at
  // a time: near the top for a completed mission with a ledger or artifacts, otherwise just before
  // the end.
  const rich = isRich(detail);
  // With a ledger, MissionTime tells the times and the usage follows alone after the tasks.
  // Without one, the stats section shows time and usage together. The two conditions on timeLedger
  // must stay opposite, or the usage would appear twice or not at all.
  return (
    <>
      <MissionHead {...part} />
      <MissionStrip {...part} />
      <MissionWrapup {...part} />
      {rich && <MissionSummary {...part} />}
      <TaskPlace shows={artifacts}>
        {({ items, total }) => <ProjectArtifactSection artifacts={items} total={total} />}
      </TaskPlace>
      <MissionTime mission={detail.mission} onOpen={onOpen} />
      <TaskPlace shows={timeLedger ? undefined : stats} arrival="fade" steady>
        {(shown) => <ProjectMissionStats stats={shown} live={status === 'active'} />}
      </TaskPlace>
      <MissionGoal {...part} />
      <SwarmSection {...part} acts={acts} />
      <MissionTaskTree {...part} />
      {tellsAnswers && <MissionAnswers {...part} onOpen={onOpen} />}
      <TaskPlace shows={timeLedger && stats} arrival="fade" steady>
        {(shown) => <ProjectMissionUsage stats={shown} />}
      </TaskPlace>
      {!rich && <MissionSummary {...part} />}
      <MissionEnd {...part} acts={acts} />
    </>
  );
}

/**
 * The phases of the ledger that get a row, in the order of the rows.
 */
const phases = [
  { key: 'working', name: '在干活' },
  { key: 'waiting', name: '等人回答' },
  { key: 'handoff', name: '交接空当' },
  { key: 'offline', name: '电脑离线' },
];

function MissionTime({
  mission: { timeLedger: ledger, stats, reworkRounds, reworkTasks },
  onOpen,
}: {
  mission: MissionView;
  onOpen: (taskId: string) => void;
}) {
  // Bundled into one object so that the ledger, its foot and the reworks come and go together;
  // without a ledger the whole is undefined and the section is not shown, even if there are
  // reworks.
  const shows = ledger && { ledger, foot: missionFoot(stats, reworkRounds), reworkTasks };
  return (
    <TaskPlace shows={shows} arrival="fade" steady>
      {(shown) => (
        <ProjectTimeSection ledger={shown.ledger} rows={phases} foot={shown.foot}>
          <ProjectReworkRows
            reworks={shown.reworkTasks}
            unit="张"
            testId="mission-rework"
            firstDivider
            onOpen={onOpen}
          />
        </ProjectTimeSection>
      )}
    </TaskPlace>
  );
}

/** Whether the mission's tasks run side by side, for those who may decide it. */
function SwarmSection({
  controller,
  detail: { mission },
  acts,
}: MissionPartProps & { acts: MissionActs }) {
  // The same right that shows the cancel row governs this switch.
  const mayDecide = useMayEnd(controller);
  const asked = useValue(controller.swarmAsked);
  // Any pending request counts as busy, including one that asks for false, hence the comparison
  // with undefined.
  const spins = useBusyGrace(asked !== undefined);
  // The switch shows the value asked for until the request is over: with swarm true and asked
  // false it already stands at off. Because false is a real position of the switch, the section is
  // withheld with undefined, for a member without the right or a mission for which no swarm value
  // was sent.
  return (
    <TaskPlace shows={mayDecide && mission.swarmSent ? (asked ?? mission.swarm) : undefined} steady>
      {(swarm) => (
        <KelvoGroupSection footer="同一位同事没有前置的单同时开工，只影响还没开工的单">
          <KelvoGroupRow
            data-testid="mission-swarm-row"
            title="蜂群并行"
            switchValue={swarm}
            switchBusy={spins}
            busyInPlace
            onClick={() => void acts.toggleSwarm()}
          />
        </KelvoGroupSection>
      )}
    </TaskPlace>
  );
}
