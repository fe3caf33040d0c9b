import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { projectRepository } from '../../../data/projects/project_providers';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import { ProjectTaskStepBook } from '../../../data/projects/project_task_step_book';
import { ProjectTaskStepView } from '../../../protocol/project_task';
import { ProjectWorkClock } from '../clock/project_work_clock';
import { WorkClockContext } from '../clock/use_work_clock';
import { ProjectTaskCard } from './project_task_card';
import { sampleAgent, sampleTask } from './sample_tasks';
import '../../../widgets/theme.css';

const minute = 60_000;
const title = '写文案';
type Task = Parameters<typeof sampleTask>[0];
type Card = Partial<Parameters<typeof ProjectTaskCard>[0]>;

function newBoard() {
  const steps = new ProjectTaskStepBook();
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(projectRepository, { steps } as Partial<ProjectRepository> as ProjectRepository),
  ]);
  const onOpen = vi.fn();
  let now = Date.now();
  const clock = new ProjectWorkClock(() => now);
  const pass = (ms: number) => {
    now += ms;
  };
  const card = (task: Task, more: Card = {}) => (
    <ContainerContext value={container}>
      <WorkClockContext value={clock}>
        <ProjectTaskCard
          task={sampleTask({ title, ...task })}
          assignee={sampleAgent}
          onOpen={onOpen}
          {...more}
        />
      </WorkClockContext>
    </ContainerContext>
  );
  return { steps, onOpen, card, pass };
}

const head = `${title}阿阿启Agent`;
const running = { status: 'in_progress' };
const depOpen = { blockedBy: ['a', 'b', 'c'], depOpen: 1 };
const asks = { word: '等小车回答', highlight: false, question: '用哪种？', workedMs: minute };
const held = { held: { since: Date.now() + minute, releaserId: 'l', downstream: undefined } };
const execAlert = { ts: 0, redispatchCount: 3 };

test.each<[string, Task, Card, string, string]>([
  ['behind others', depOpen, { onMission: undefined }, '依赖 3 项 · 1 项未完成', '待办，阿启'],
  [
    'behind others, in a mission',
    depOpen,
    { onMission: { openDepTitles: ['设计：首页'] } },
    '等「设计」做完',
    '待办，阿启',
  ],
  [
    'that waits for a release, in a mission',
    { ...depOpen, hold: { releaseWait: { taskId: 'a', releaserId: 'l' } } },
    { onMission: { releaserName: '林见' } },
    '等林见放行',
    '待办，阿启，等林见放行',
  ],
  [
    'next in the queue, in a mission',
    { status: 'queued', runningTitle: '设计：首页', queueReason: 'busy' },
    { onMission: {} },
    '1排在「设计」后面',
    '排队中，第 1 位，等手上的单做完，阿启',
  ],
  [
    'that runs beside others',
    { ...running, concurrentCount: 3, waitingOn: [{ taskId: 'a', title: '压测', status: 'todo' }] },
    {},
    '进行中同时 3 件在等 压测',
    '进行中，同时 3 件，在等 压测，阿启',
  ],
  [
    'with a question',
    { ...running, waitingInput: true, clock: { workedMs: minute } },
    { ask: asks, onMission: {} },
    '?等小车回答已做 1 分钟问：用哪种？',
    '等小车回答，阿启',
  ],
  [
    'with a question, that does not get going',
    { ...running, waitingInput: true, clock: { workedMs: minute }, execAlert },
    { ask: asks, onMission: {} },
    '?等小车回答已做 1 分钟连续 3 次未推进 · 自动重试中',
    '等小车回答，阿启，连续 3 次未推进 · 自动重试中',
  ],
  [
    'whose computer is offline',
    { ...running, clock: { workedMs: minute, pauseKind: 'offline' } },
    { onMission: {} },
    '电脑离线已做 1 分钟',
    '进行中，电脑离线，阿启',
  ],
  [
    'that holds others back',
    { status: 'done', summary: '**好**了', hold: held },
    { onMission: { releaserName: '林见' }, withSummary: true },
    '等林见放行 · 0 秒好了',
    '已完成，阿启，等林见放行',
  ],
])('the card of a task %s', async (_, task, card, text, spoken) => {
  const board = newBoard();
  const screen = await render(board.card(task, card));
  const time = /\d\d-\d\d \d\d:\d\d|\d{4}-\d\d-\d\d/;
  expect(screen.container.textContent?.replace(time, '')).toBe(head + text);
  const button = screen.getByRole('button', { name: `${title}，${spoken}`, exact: true });
  await expect.element(button).toBeInTheDocument();
});

test('the whole card opens the task, except where it has buttons of its own', async () => {
  const { onOpen, card } = newBoard();
  const onTakeOver = vi.fn();
  const ask = { ...asks, onTakeOver };
  const screen = await render(card({ ...running, waitingInput: true }, { ask }));
  await screen.getByText('我来答').click();
  const onRelease = vi.fn();
  const releaseButton = (
    <button type="button" onClick={onRelease}>
      放行
    </button>
  );
  await screen.rerender(card({ status: 'done', hold: held }, { onMission: { releaseButton } }));
  await screen.getByRole('button', { name: '放行', exact: true }).click();
  expect(onRelease).toHaveBeenCalledOnce();
  expect([onTakeOver.mock.calls.length, onOpen.mock.calls.length]).toEqual([1, 0]);
  const box = screen.getByText(title).element().getBoundingClientRect();
  const hit = document.elementFromPoint(box.x + 5, box.y + 5);
  (hit as HTMLElement).click();
  expect(onOpen.mock.calls).toEqual([['t']]);
});

test('what a task waited for leaves when the wait is over, and at once when the task is', async () => {
  const { card } = newBoard();
  const busy = { ...running, heldResources: ['测试环境'] };
  const screen = await render(card(busy));
  const note = screen.getByText('占用 测试环境');
  await screen.rerender(card(running));
  expect(note.elements()).toHaveLength(1);
  await expect.poll(() => note.elements()).toHaveLength(0);
  await screen.rerender(card(busy));
  await screen.rerender(card({ ...busy, status: 'done' }));
  expect(note.elements()).toHaveLength(0);
});

test("the coordinator's note gives way to the latest step when its time is over", async () => {
  const { card, steps, pass } = newBoard();
  const at = Date.now() - 5 * minute + 100;
  const coordinatorNote = {
    kind: 'reviewed',
    text: '继续',
    byId: 'c',
    at,
    extendMinutes: undefined,
  };
  const task = { ...running, clock: { workedMs: minute, coordinatorNote } };
  const screen = await render(card(task, { onMission: { coordinatorName: '小车' } }));
  const note = screen.getByTestId('task-card-note');
  await expect.element(note).toHaveTextContent('小车看过：继续');
  steps.apply(ProjectTaskStepView.of({ taskId: 't', text: '正在\n合并', at: 1 }));
  pass(minute);
  await expect.element(note).toHaveTextContent(/^正在 合并$/);
});

test('the last step of the agent before does not count as the work of the new one', async () => {
  const { card, steps } = newBoard();
  const report = (agentId: string, text: string, at: number) =>
    steps.apply(ProjectTaskStepView.of({ taskId: 't', agentId, text, at }));
  report('before', '正在合并', 1);
  const task = { ...running, assigneeId: 'after', clock: { workedMs: minute } };
  const screen = await render(card(task, { onMission: { coordinatorName: '小车' } }));
  const note = screen.getByTestId('task-card-note');
  await expect.element(note).toHaveTextContent(/^$/);
  report('after', '正在阅读', 2);
  await expect.element(note).toHaveTextContent('正在阅读');
});
