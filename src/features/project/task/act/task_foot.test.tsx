import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Emitter } from '../../../../core/notifier';
import { override, ProviderContainer } from '../../../../core/providers';
import { testAnswer } from '../../../../core/testing/test_answer';
import * as DataProviders from '../../../../data/data_providers';
import { KeptEdits, keptEdits } from '../../../../data/kept_edits';
import { MyAgents } from '../../../../data/people/my_agents';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { showOverlayApp } from '../../../../widgets/overlays/overlay_test_app';
import { ProjectTaskDetailController } from '../project_task_detail_controller';
import { ProjectTaskFoot } from './task_foot';
import { TaskRunner } from './task_runner';

const names = new Map([
  ['aqi', '阿启'],
  ['pai', '派单员'],
]);
const asking = {
  taskId: 't',
  status: 'in_progress',
  assigneeId: 'aqi',
  assigneeType: 'agent',
  creatorId: 'me',
  waitingInput: true,
  waitingQuestion: '颜色？',
  waitingTargetId: 'pai',
  inputStage: 'coordinator',
  canAddNote: true,
  notesAccepted: true,
};

async function openFoot(fields: object) {
  const replyTaskInputWith = vi.fn();
  const answeredTask = vi.fn(async (): Promise<ProjectTaskView | undefined> => undefined);
  const completeProjectTask = vi.fn();
  const controller = new ProjectTaskDetailController({
    projectId: 'p',
    taskId: 't',
    memberId: 'me',
    repository: {
      replyTaskInputWith,
      answeredTask,
      completeProjectTask,
      reloadTask: async () => {},
    } as never,
    people: {
      person: (id) => ({ id, name: names.get(id) ?? id, isAgent: true, avatarUrl: undefined }),
    },
    peopleSources: [],
  });
  const show = (next: object) => {
    controller.snapshot.value = {
      task: ProjectTaskView.fromJson({ ...asking, ...next }),
      events: [],
      nextCursor: undefined,
    };
  };
  show(fields);
  const edits = new KeptEdits({
    put: () => {},
    load: async () => new Map(),
    clearOnLogout: async () => {},
  });
  const news = { logouts: new Emitter(), taskNotes: new Emitter() };
  const container = new ProviderContainer([
    override(keptEdits, edits),
    override(DataProviders.projectNews, news as never),
    override(DataProviders.restClient, {} as never),
    override(DataProviders.myAgents, new MyAgents()),
  ]);
  const { screen, metrics } = await showOverlayApp(
    <ProjectTaskFoot controller={controller} />,
    container,
  );
  return {
    screen,
    metrics,
    controller,
    show,
    replyTaskInputWith,
    answeredTask,
    completeProjectTask,
    field: screen.getByRole('textbox'),
  };
}

test('the member can answer in place of the coordinator, until that question is over', async () => {
  const { screen, show, field } = await openFoot({});
  await expect.element(screen.getByText('等 @派单员 回答')).toBeVisible();
  await screen.getByRole('button', { name: '我来答' }).click();
  await expect.element(field).toHaveFocus();
  await field.fill('蓝');
  await screen.getByRole('button', { name: '还是等派单员' }).click();
  await screen.getByRole('button', { name: '我来答' }).click();
  await expect.element(field).toHaveValue('蓝');

  show({ waitingQuestion: '大小？' });
  await expect.element(screen.getByText('等 @派单员 回答')).toBeVisible();
  // Somebody else has answered: what was written can still reach the agent.
  show({ waitingInput: false });
  await expect.element(screen.getByRole('textbox', { name: '补一句话给 阿启' })).toHaveValue('蓝');
});

test.each([
  ['the agent asks', { waitingInput: false }, { inputStage: 'human' }, /^它还在等你回答/],
  ['it asks the coordinator', { waitingInput: false }, {}, /^在等 派单员 回答/],
  ['others answer first', { inputStage: 'human' }, { waitingInput: false }, /^不用你回答了/],
  [
    'it asks something else',
    { inputStage: 'human' },
    { inputStage: 'human', waitingQuestion: '大小？' },
    /^它还在等你回答/,
  ],
])('when %s, the member goes on writing where the cursor is', async (_, before, after, news) => {
  const { screen, show, field } = await openFoot(before);
  await field.fill('天色');
  const element = field.element() as HTMLTextAreaElement;
  element.setSelectionRange(1, 1);
  const { bottom } = element.getBoundingClientRect();
  show(after);
  await expect.element(screen.getByText(news)).toBeVisible();
  await userEvent.keyboard('蓝');
  await expect.element(screen.getByRole('textbox', { name: '补一句话给 阿启' })).toHaveFocus();
  expect(element.value).toBe('天蓝色');
  expect(element.getBoundingClientRect().bottom).toBe(bottom);
});

test('a question shows at once to who has put the keyboard away, though the cursor is still in the field', async () => {
  const { screen, metrics, controller, show, field } = await openFoot({ waitingInput: false });
  const setKeyboard = async (keyboard: number) => {
    metrics.value = { ...metrics.value, keyboard };
    await expect.poll(() => (controller.foot.current?.clientHeight ?? 0) > 300).toBe(keyboard > 0);
  };
  await field.fill('天蓝色');
  await setKeyboard(300);
  await setKeyboard(0);
  show({ inputStage: 'human' });
  await expect.element(screen.getByRole('textbox', { name: '回答 阿启' })).toHaveValue('');
  await expect.element(field).toHaveFocus();
  await screen.getByRole('button', { name: '改为补一句话' }).click();
  await expect.element(screen.getByRole('textbox')).toHaveValue('天蓝色');
});

test('what is being written when the task ends can still be copied', async () => {
  const { screen, show, field } = await openFoot({ inputStage: 'human' });
  await field.fill('蓝');
  show({ waitingInput: false, status: 'done' });
  await expect.element(screen.getByText(/^用不上了/)).toBeVisible();
  await expect.element(screen.getByRole('textbox')).toHaveValue('蓝');
  await screen.getByRole('button', { name: '知道了' }).click();
  await expect.element(screen.getByRole('textbox')).not.toBeInTheDocument();
});

const forNotes = { waitingInput: false };
const forSummary = { ...forNotes, assigneeId: 'me', assigneeType: 'user' };

test.each([
  ['a note when the agent is done', forNotes, { ...forNotes, status: 'done' }],
  ['a note when a person gets the task', forNotes, forSummary],
  ['a summary when somebody ends the task', forSummary, { ...forSummary, status: 'cancelled' }],
  ['a summary when an agent gets the task', forSummary, forNotes],
])('what only waits in the foot can still be copied: %s', async (_, before, after) => {
  const { screen, show, field } = await openFoot(before);
  await field.fill('蓝');
  (field.element() as HTMLElement).blur();
  show(after);
  await expect.element(screen.getByText(/^用不上了/)).toBeVisible();
  await expect.element(screen.getByRole('textbox')).toHaveValue('蓝');
  await screen.getByRole('button', { name: '知道了' }).click();
  await expect.element(screen.getByText(/^用不上了/)).not.toBeInTheDocument();
  show(before);
  await expect.element(field).toHaveValue('');
});

test('a note that the member left when they ended the task themselves is in nobody’s way', async () => {
  const { screen, controller, show, field } = await openFoot(forNotes);
  await field.fill('蓝');
  controller.busy.value = 'cancel';
  show({ ...forNotes, status: 'cancelled' });
  await expect.element(field).not.toBeInTheDocument();
  controller.busy.value = undefined;
  expect(screen.getByText(/^用不上了/).query()).toBeNull();
});

test.each([false, true])(
  'a summary that counted is not called useless, whether or not its news is faster than the failure: %s',
  async (isFaster) => {
    const { screen, show, completeProjectTask, field } = await openFoot(forSummary);
    const completing = testAnswer<ProjectTaskView>();
    completeProjectTask.mockReturnValue(completing.promise);
    await field.fill('做完了');
    await screen.getByRole('button', { name: '标记完成' }).click();
    const news = () => show({ ...forSummary, status: 'done', summary: '做完了', updatedAt: 9 });
    if (isFaster) news();
    completing.reject(new Error());
    const told = isFaster ? '已完成任务' : /^没能标记完成/;
    await expect.element(screen.getByText(told)).toBeVisible();
    news();
    await expect.element(field).not.toBeInTheDocument();
  },
);

test('an answer that counted, though nobody confirmed it, makes room for notes without a word', async () => {
  const { screen, replyTaskInputWith, answeredTask, show, field } = await openFoot({
    inputStage: 'human',
  });
  replyTaskInputWith.mockRejectedValue(new Error());
  answeredTask.mockRejectedValue(new Error());
  await field.fill('蓝');
  await screen.getByRole('button', { name: '发送回答' }).click();
  await expect.element(screen.getByText(/^没能提交回答/)).toBeVisible();
  show({
    ...forNotes,
    lastInputReply: { responderId: 'me', replyText: '蓝', repliedAt: 9 },
    updatedAt: 9,
  });
  await expect.element(screen.getByRole('textbox', { name: '补一句话给 阿启' })).toHaveValue('');
  expect(screen.getByText(/不用你回答了/).query()).toBeNull();
});

test('an answer cannot be changed while it is on its way, and is still there if that fails', async () => {
  const { screen, replyTaskInputWith, field } = await openFoot({ inputStage: 'human' });
  let fail = (_: unknown) => {};
  replyTaskInputWith.mockReturnValue(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  const send = screen.getByRole('button', { name: '发送回答' });
  await send.click();
  await expect.element(screen.getByText('不能发送空白回答')).toBeVisible();
  await field.fill('蓝');
  await send.click();
  await send.click();
  await expect.element(screen.getByText('正在提交回答…')).toBeVisible();
  await field.fill('绿');
  await expect.element(field).toHaveValue('蓝');
  expect(replyTaskInputWith).toHaveBeenCalledExactlyOnceWith('t', { text: '蓝' });
  fail(new Error());
  await expect.element(screen.getByText(/^没能提交回答：/)).toBeVisible();
  await expect.element(field).toHaveValue('蓝');
  await expect.element(field).toHaveFocus();
});

test('an answer waits for what is being saved, and is not for a question that has come since', async () => {
  const { screen, controller, show, replyTaskInputWith, field } = await openFoot({
    inputStage: 'human',
  });
  const toast = { show: () => 0 };
  const runner = new TaskRunner({ controller, toast, windowHeight: () => 844 });
  const save = () => {
    const saving = testAnswer<void>();
    void runner.during('limit', () => saving.promise);
    return saving;
  };
  replyTaskInputWith.mockRejectedValue(new Error());
  const send = screen.getByRole('button', { name: '发送回答' });
  let limit = save();
  await field.fill('蓝');
  await send.click();
  await expect.element(screen.getByText('正在提交回答…')).toBeVisible();
  expect(replyTaskInputWith).not.toHaveBeenCalled();
  limit.resolve();
  await expect.element(screen.getByText(/^没能提交回答：/)).toBeVisible();
  expect(replyTaskInputWith).toHaveBeenCalledExactlyOnceWith('t', { text: '蓝' });

  limit = save();
  await send.click();
  show({ inputStage: 'human', waitingQuestion: '大小？' });
  limit.resolve();
  await expect.element(field).toHaveValue('');
  expect(replyTaskInputWith).toHaveBeenCalledOnce();
});

test('an answer whose confirmation was lost is told to have arrived', async () => {
  const { screen, show, replyTaskInputWith, answeredTask, field } = await openFoot({
    inputStage: 'human',
  });
  const answered = { waitingInput: false, updatedAt: 9 };
  replyTaskInputWith.mockRejectedValue(new Error());
  answeredTask.mockImplementation(async () => {
    show(answered);
    return ProjectTaskView.fromJson({ ...asking, ...answered });
  });
  await field.fill('蓝');
  await screen.getByRole('button', { name: '发送回答' }).click();
  await expect.element(screen.getByRole('textbox')).toHaveValue('');
  await expect.element(screen.getByText(/^已回答/)).toBeVisible();
  expect(screen.getByText(/没能提交回答|不用你回答了/).query()).toBeNull();
});

test('however many answers a question offers, it can be read above them, and the field be reached below', async () => {
  const options = Array.from({ length: 9 }, (_, index) => ({ label: `${index}`.repeat(100) }));
  const { screen, metrics, controller, field } = await openFoot({
    inputStage: 'human',
    inputOptions: { options },
  });
  await expect.element(field).toBeVisible();
  const footHeight = () => controller.foot.current?.clientHeight;
  for (const answer of ['', '一行\n'.repeat(5)]) {
    await field.fill(answer);
    for (const [height, keyboard] of [
      [844, 0],
      [568, 0],
      [568, 230],
      [390, 0],
      [390, 200],
    ] as const) {
      metrics.value = { ...metrics.value, height, keyboard };
      await expect.poll(footHeight).toBeLessThan(height - 120);
    }
  }

  metrics.value = { ...metrics.value, keyboard: 0 };
  await screen.getByRole('radio').last().click();
  await expect.element(screen.getByRole('radio').last()).toBeChecked();
});

test('a task that waits for an answer can be cancelled on every screen, however large its text', async () => {
  const { screen, metrics } = await openFoot({ inputStage: 'human' });
  for (const [height, textScale] of [
    [844, 1],
    [390, 1],
    [390, 2],
  ] as const) {
    metrics.value = { ...metrics.value, height, textScale };
    await expect.element(screen.getByRole('button', { name: '取消任务…' })).toBeVisible();
  }
});
