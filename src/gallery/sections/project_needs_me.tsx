/*
 * Feeds the questions and status bars of a project with sample data and a queue whose backend is
 * imitated. The list of asks lives in React state, while the queue is a separate object that must
 * be told of every new list; show does both. Replies, arrivals and input views come from small
 * stubs, so the whole flow can be played through, a refused reply included. A provider container
 * and a work clock wrap it all, as the cards and bars read from context.
 */
import { useState } from 'react';
import { Emitter } from '../../core/notifier';
import { override, ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { SteadyReads } from '../../data/link/steady_reads';
import { sampleNameOf, sampleTask } from '../../features/project/cards/sample_tasks';
import { useOwnWorkClock, WorkClockContext } from '../../features/project/clock/use_work_clock';
import { ProjectAnswerDraft } from '../../features/project/needs_me/answer_draft';
import type { ProjectBar } from '../../features/project/needs_me/needs_me_bars';
import {
  NeedsMeQueue,
  type ProjectNeedsMeAsk,
} from '../../features/project/needs_me/needs_me_queue';
import { ProjectInputOptions } from '../../features/project/needs_me/project_input_options';
import { ProjectNeedsMeBars } from '../../features/project/needs_me/project_needs_me_bars';
import { ProjectNeedsMeGroup } from '../../features/project/needs_me/project_needs_me_group';
import { MissionWrapupInfo } from '../../protocol/mission';
import { ProjectTaskInputRouteLite, ProjectTaskInputView } from '../../protocol/project_task_input';
import { useToast } from '../../widgets/overlays/overlay_context';
import type { GallerySection } from '../section';

const minute = 60_000;
/**
 * Taken once at module load, so all sample times share one origin and keep their distances to each
 * other.
 */
const now = Date.now();
const options = {
  options: ['品牌色', '视觉稿里的蓝色，但按钮上用深一点的那一种，不然看不清'],
  recommended: 1,
};
const long =
  '旧的入口要不要保留？保留的话下个版本还得再改一次，不保留的话有一部分老用户会找不到。'.repeat(4);

/**
 * Must be initialised before the first call of ask, which happens further down while the module
 * loads.
 */
let count = 0;

/**
 * The id is built first and raises the counter, so the time after it uses the new value: the first
 * ask becomes q1, waiting since now + 1 ms, the second q2 at now + 2 ms. Ids therefore stay unique
 * and later asks are later in time. The given fields are spread last and override these defaults.
 */
function ask(task: Parameters<typeof sampleTask>[0], takeOver = false): ProjectNeedsMeAsk {
  return {
    task: sampleTask({
      taskId: `q${++count}`,
      status: 'in_progress',
      waitingInput: true,
      waitingSince: now + count,
      ...task,
    }),
    takeOver,
    coordinatorId: 'agent_che',
  };
}

/**
 * Builds a route that went to a human after a coordinator; the argument says why, by timeout or by
 * the coordinator's own choice.
 */
const escalated = (escalatedBy: string) =>
  ProjectTaskInputRouteLite.of({
    humanTargetId: 'usr_me',
    coordinatorId: 'agent_che',
    escalatedBy,
  });

const first: readonly ProjectNeedsMeAsk[] = [
  ask({ waitingQuestion: '用哪一种蓝色？', inputOptions: options }),
  ask({ waitingQuestion: long, title: '设计：首页改版', inputRouteLite: escalated('timeout') }),
  ask({ waitingQuestion: '现在发布吗？', inputRouteLite: escalated('coordinator') }),
];

/**
 * One bar of each kind, with distinct keys. The start times are spread on purpose, from 1 to 90
 * minutes ago, and one assignee is undefined to cover a task that nobody holds.
 */
const bars: readonly ProjectBar[] = [
  {
    kind: 'host',
    key: 'host:1',
    since: now - minute,
    deviceName: '林见的笔记本',
    assigneeIds: ['agent_aqi', 'agent_che'],
    count: 3,
  },
  { kind: 'stuck', key: 'stuck:1', task: sampleTask(), since: now - 5 * minute },
  {
    kind: 'many',
    key: 'stuck-many',
    count: 4,
    assigneeIds: ['agent_aqi', undefined],
    since: now - 90 * minute,
  },
  {
    kind: 'wrap',
    key: 'wrap:1',
    missionId: 'm',
    name: '会员中心改版',
    coordinatorId: 'agent_che',
    wrapup: MissionWrapupInfo.of({
      pendingSince: now - 20 * minute,
      nudges: [{ at: now - minute, byId: 'usr_me', byName: undefined }],
    }),
  },
];

/**
 * Created outside the component, so its providers survive when the section is closed and opened
 * again.
 */
const container = new ProviderContainer([override(DataProviders.authBootstrap, undefined)]);

function Demo() {
  const toast = useToast();
  const clock = useOwnWorkClock();
  const [chosen, setChosen] = useState<number>();
  const [folded, setFolded] = useState(false);
  const [shownBars, setShownBars] = useState(bars);
  const [asks, setAsks] = useState(first);
  // The initialiser form of useState keeps one queue for the life of the component; building it in
  // the body would drop drafts and pending replies on each render. It is synced with the first
  // asks before it is returned, so the first render already has something to show.
  const [queue] = useState(() => {
    const made = new NeedsMeQueue(
      {
        reply: async (_, { text }) => {
          await new Promise((resolve) => setTimeout(resolve, 600));
          // Answering with the exact text no makes the reply fail after the 600 ms delay; any
          // other answer succeeds.
          if (text === 'no') throw new Error('refused');
        },
        // Says that a failed reply didn't reach the other side either, so a refusal isn't mistaken
        // for a lost confirmation.
        hasArrived: async () => false,
        input: async () => ProjectTaskInputView.of({}),
        answerOf: () => ({
          draft: new ProjectAnswerDraft(),
          notesTaken: new Emitter<string>(),
          follow: () => {},
        }),
        reads: new SteadyReads(),
      },
      Date.now,
    );
    made.sync(first, { loaded: true, pagedIds: new Set() });
    return made;
  });
  // Keep both steps together. The group reads the queue and not the state; the state is what the
  // next button press adds to or cuts from. Leaving out sync would leave the group on the old
  // list, and leaving out setAsks would make the next press start from an outdated one. Removing
  // from an empty list is harmless, as slice then gives another empty list.
  const show = (next: readonly ProjectNeedsMeAsk[]) => {
    setAsks(next);
    queue.sync(next, { loaded: true, pagedIds: new Set() });
  };
  const personOf = (id: string) => ({
    id,
    name: sampleNameOf(id),
    isAgent: true,
    avatarUrl: undefined,
  });
  const open = (taskId: string) => void toast.show('ok', `open ${taskId}`, { bottom: 24 });
  return (
    <ContainerContext value={container}>
      <WorkClockContext value={clock}>
        <div style={{ '--side': '16px' } as React.CSSProperties}>
          <p>
            <button type="button" onClick={() => setShownBars(shownBars.slice(1))}>
              One bar less
            </button>
            <button type="button" onClick={() => setShownBars(bars)}>
              All bars
            </button>
            <button
              type="button"
              onClick={() => show([...asks, ask({ waitingQuestion: '还有一个问题？' })])}
            >
              Ask
            </button>
            <button
              type="button"
              onClick={() => show([...asks, ask({ waitingQuestion: '接过来的问题？' }, true)])}
            >
              Take over
            </button>
            <button type="button" onClick={() => show(asks.slice(1))}>
              Settle elsewhere
            </button>
          </p>
          <ProjectNeedsMeBars
            bars={shownBars}
            loaded
            myId="usr_me"
            nameOf={sampleNameOf}
            nudgeOf={() => undefined}
            onOpen={open}
            onShowStuck={() => open('all')}
          />
          <ProjectNeedsMeGroup
            queue={queue}
            personOf={personOf}
            onOpen={open}
            onOutdated={() => {}}
          />
          <div style={{ padding: 16 }}>
            <label>
              <input type="checkbox" checked={folded} onChange={() => setFolded(!folded)} />
              Folded
            </label>
            <ProjectInputOptions
              aria-label="Question"
              options={options}
              selected={chosen}
              onSelect={setChosen}
              folded={folded}
              enabled
            />
          </div>
        </div>
      </WorkClockContext>
    </ContainerContext>
  );
}

export default { title: 'Project questions', Demo } satisfies GallerySection;
