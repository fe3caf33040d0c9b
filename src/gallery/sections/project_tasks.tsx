/*
 * Lays out task cards and task rows in many states, all from fixed samples. One list of specimens
 * is drawn as cards and then twice as rows, with and without the assignee, so the forms can be
 * compared on the same data. Above them a single card steps through a sequence of states, to show
 * the changes between them. A provider container with a cut-down repository and a shared work
 * clock supply what the cards and rows take from context.
 */
import { useState } from 'react';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { projectRepository } from '../../data/projects/project_providers';
import type { ProjectRepository } from '../../data/projects/project_repository';
import { ProjectTaskStepBook } from '../../data/projects/project_task_step_book';
import type { ProjectCardAsk } from '../../features/project/cards/project_card_ask';
import {
  type ProjectCardOnMission,
  ProjectTaskCard,
} from '../../features/project/cards/project_task_card';
import { ProjectTaskRow } from '../../features/project/cards/project_task_row';
import { sampleAgent, sampleNameOf, sampleTask } from '../../features/project/cards/sample_tasks';
import { useOwnWorkClock, WorkClockContext } from '../../features/project/clock/use_work_clock';
import type { ProjectTaskView } from '../../protocol/project_task';
import { useToast } from '../../widgets/overlays/overlay_context';
import type { GallerySection } from '../section';

const minute = 60_000;
/**
 * One origin for all sample times, fixed at module load; ages such as a hold that began 50 seconds
 * before it grow for as long as the gallery stays open.
 */
const now = Date.now();
const steps = new ProjectTaskStepBook();

/**
 * The repository has just its step book, and the cast hides this from the compiler. Any other
 * member a card or row reads from it is undefined at run time, so a new use of the repository
 * there needs an entry here too.
 */
const container = new ProviderContainer([
  override(DataProviders.authBootstrap, undefined),
  override(projectRepository, { steps } as Partial<ProjectRepository> as ProjectRepository),
]);

/**
 * The title doubles as the id, so titles within one list of dependencies should differ.
 */
const dep = (title: string) => ({ taskId: title, title, status: 'in_progress' });
const step = {
  taskId: 't',
  agentId: 'agent_aqi',
  text: '正在逐步提高并发',
  at: now,
  code: undefined,
};
/**
 * A running clock with 14 minutes, or 840,000 ms, already worked at the shared origin. Specimens
 * spread it first and override single fields after it: the one with a 30-minute limit sets
 * workedMs to 30 * 60,000 - 5,000 = 1,795,000, five seconds short of that limit.
 */
const working = { workedMs: 14 * minute, workedAt: now, clockRunning: true };

/**
 * What a specimen adds to its task. nobody is consumed by Demo, which then passes no assignee; the
 * other optional fields go on to the card as props under the same names, so renaming one here
 * means renaming the prop. missionTitle also feeds the rows, where it takes the place of the
 * mission id.
 */
interface Specimen {
  readonly task: ProjectTaskView;
  readonly ask?: ProjectCardAsk;
  readonly onMission?: ProjectCardOnMission;
  readonly missionTitle?: string;
  readonly nobody?: boolean;
}

/**
 * The final map numbers the tasks by position, t0, t1 and so on, overwriting whatever id the
 * sample came with. Cards and rows use these ids as React keys, so they have to be unique within
 * the list; inserting an entry shifts the ids of those after it.
 */
const specimens: readonly Specimen[] = [
  { task: sampleTask({ updatedAt: now }), nobody: true },
  {
    task: sampleTask({ updatedAt: now, blockedBy: ['a', 'b', 'c'], depOpen: 1 }),
    missionTitle: '把会员中心搬到新的后台',
  },
  {
    task: sampleTask({
      status: 'queued',
      queuePos: 1,
      queueAhead: 1,
      runningTitle: '设计：首页改版',
      queueReason: 'busy',
      updatedAt: now,
    }),
  },
  { task: sampleTask({ status: 'in_progress', concurrentCount: 3 }) },
  { task: sampleTask({ status: 'in_progress', waitingOn: [dep('设计：首页改版')] }) },
  {
    task: sampleTask({
      status: 'in_progress',
      execAlert: { ts: now, redispatchCount: 3 },
    }),
  },
  {
    task: sampleTask({
      status: 'done',
      doneAt: now,
      summary: '三个版本都写好了，推荐第二版。**等你确认以后再发出去。**'.repeat(2),
    }),
  },
  { task: sampleTask({ status: 'cancelled', updatedAt: now }) },
  {
    task: sampleTask({ status: 'in_progress', clock: working, currentStep: step }),
    onMission: {},
  },
  {
    task: sampleTask({
      status: 'in_progress',
      clock: {
        ...working,
        workedMs: 30 * minute - 5000,
        limitMinutes: 30,
        coordinatorNote: {
          kind: 'reviewed',
          text: '再给十分钟',
          byId: 'agent_che',
          at: now,
          extendMinutes: undefined,
        },
      },
      heldResources: ['测试环境 A'],
      hold: { holdAfterDone: true },
    }),
    onMission: { coordinatorName: '小车' },
  },
  {
    task: sampleTask({
      status: 'in_progress',
      clock: {
        workedMs: 3 * minute,
        hostOffline: { since: now - minute, deviceName: 'Mac' },
      },
    }),
    onMission: {},
  },
  {
    task: sampleTask({ status: 'in_progress', waitingInput: true, clock: working }),
    ask: { word: '等你回答', highlight: true },
    onMission: {},
  },
  {
    task: sampleTask({
      status: 'in_progress',
      waitingInput: true,
      inputStage: 'coordinator',
      waitingTargetId: 'agent_che',
      waitingSince: now,
      clock: working,
    }),
    ask: {
      word: '等小车回答',
      highlight: false,
      question: '旧的入口要不要保留？保留的话下个版本还得再改一次。',
      askedSince: now,
      workedMs: 14 * minute,
      onTakeOver: () => console.debug('[gallery] take over'),
    },
    onMission: {},
  },
  {
    task: sampleTask({ blockedBy: ['a', 'b'], depOpen: 2 }),
    onMission: { openDepTitles: ['设计：首页改版', '压测'] },
  },
  {
    task: sampleTask({ status: 'queued', queuePos: 3, queueAhead: 2 }),
    onMission: {},
  },
  {
    task: sampleTask({
      status: 'done',
      hold: { held: { since: now - 50_000, releaserId: 'usr_lin', downstream: undefined } },
    }),
    onMission: { releaserName: '林见', releaseButton: <button type="button">放行</button> },
  },
  {
    task: sampleTask({
      status: 'done',
      hold: {
        holdRelease: {
          at: now,
          byId: 'usr_lin',
          note: '改完了',
          heldMs: minute,
          reworkTaskIds: ['a', 'b'],
          auto: false,
        },
      },
    }),
    onMission: { releaserName: '林见' },
  },
].map((one, index) => ({ ...one, task: { ...one.task, taskId: `t${index}` } }));

/**
 * The checkbox reaches the rows alone, through env; the cards don't receive it. Rows get the
 * mission title as their mission id, and specimens without a title get undefined, which replaces
 * any id the sample task had. The first row of each block has no divider, since divided is index >
 * 0.
 */
function Demo() {
  const toast = useToast();
  const clock = useOwnWorkClock();
  const [liveTails, setLiveTails] = useState(true);
  const open = (taskId: string) => toast.show('ok', `open ${taskId}`, { bottom: 24 });
  const env = {
    myId: 'usr_me',
    liveTails,
    nameOf: sampleNameOf,
    // Returns the id unchanged. This works because the rows were given the title in place of the
    // id, so looking it up gives the title back.
    missionTitleOf: (id: string) => id,
    // Here the id itself serves as the title, so a task blocked by a, b and c names them by those
    // letters.
    openTitleOf: (id: string) => id,
  };
  return (
    <ContainerContext value={container}>
      <WorkClockContext value={clock}>
        <div style={{ display: 'grid', gap: 10, padding: 16 }}>
          <ChangingCard onOpen={open} />
          {specimens.map(({ task, nobody, ...card }) => (
            <ProjectTaskCard
              key={task.taskId}
              task={task}
              assignee={nobody ? undefined : sampleAgent}
              withSummary
              onOpen={open}
              {...card}
            />
          ))}
        </div>
        <label>
          <input type="checkbox" checked={liveTails} onChange={() => setLiveTails(!liveTails)} />
          Live tails
        </label>
        {[true, false].map((showAssignee) => (
          <div key={String(showAssignee)}>
            {specimens.map(({ task, missionTitle }, index) => (
              <ProjectTaskRow
                key={task.taskId}
                task={{ ...task, missionId: missionTitle }}
                env={env}
                showAssignee={showAssignee}
                divided={index > 0}
                onOpen={open}
              />
            ))}
          </div>
        ))}
      </WorkClockContext>
    </ContainerContext>
  );
}

/**
 * In the order of a task's life, from queued through several kinds of work to done, since the
 * button walks through them by index. The tasks are built once, so coming back to a state gives
 * the same object.
 */
const states: readonly Specimen['task'][] = [
  sampleTask({ status: 'queued', queuePos: 2, queueAhead: 1 }),
  sampleTask({ status: 'in_progress', clock: working }),
  sampleTask({ status: 'in_progress', clock: working, waitingOn: [dep('压测')] }),
  sampleTask({ status: 'in_progress', clock: working, heldResources: ['测试环境 A'] }),
  sampleTask({ status: 'in_progress', clock: working, currentStep: step, concurrentCount: 2 }),
  sampleTask({ status: 'in_progress', clock: working, execAlert: { ts: now, redispatchCount: 3 } }),
  sampleTask({ status: 'done', doneAt: now, summary: '做好了' }),
];

/** A task on its way. */
function ChangingCard({ onOpen }: { onOpen: (taskId: string) => void }) {
  const [at, setAt] = useState(0);
  // The counter only grows and the remainder wraps it: with seven states, the seventh press gives
  // 7 % 7 = 0 and the queued task returns. The fallback satisfies the type of an indexed read; it
  // isn't reached while the list has entries. The card below has no key of its own, so React keeps
  // the same instance and the card sees its task change instead of being mounted anew.
  const task = states[at % states.length] ?? sampleTask();
  return (
    <>
      <button type="button" onClick={() => setAt(at + 1)}>
        Next state
      </button>
      <ProjectTaskCard
        task={task}
        assignee={sampleAgent}
        withSummary
        onMission={{}}
        onOpen={onOpen}
      />
    </>
  );
}

export default { title: 'Project tasks', Demo } satisfies GallerySection;
