/*
 * Follows an open question from its card above the board to the server and back, with the words
 * half written into it as the common thread. Questions are put and settled in the world through
 * ask and answer, while the member acts on the card in the browser. The words must stay as long as
 * the question is open, remain usable when somebody else settles it, and be gone from the card
 * once they were sent. Three of the tests start from beginAnswer, which leaves a card with text in
 * it that was not sent.
 */
import { expect, test } from 'vitest';
import { answer, ask, newTask } from '../server/projects/task_changes';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();

test('an agent gets its answer from above the board, though not at the first try', async () => {
  const { world, faults } = app.server;
  const asking = [...world.tasks.values()].filter(
    ({ status, question }) => status === 'in_progress' && question?.targetId === 'usr_demo',
  );
  // The question must offer options, because the test picks a radio as well as writing a text.
  const task = asking.find(({ question }) => question?.options);
  if (!task) throw new Error('nobody asks the member to choose');
  const page = await app.open();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${task.projectId}`).tap();
  const card = page.getByTestId(`needs-me-card:${task.taskId}`);
  const closed = card.getByRole('button', { name: `，等你回答，${task.title}` });
  await card.waitFor();
  // The card may come up closed or open, and it is tapped only when closed, since a tap on an open
  // one could close it. isVisible does not wait, so the card itself is awaited first.
  if (await closed.isVisible()) await closed.tap();
  const choices = card.getByRole('radiogroup', { name: task.question?.text });
  await choices.getByRole('radio').nth(1).tap();
  await card.getByRole('textbox').fill('今天就要');

  // What is begun stays while the member looks elsewhere.
  await page.getByTestId('project-chip-feed').tap();
  await card.waitFor({ state: 'detached' });
  await page.getByTestId('project-chip-tasks').tap();
  await expect.poll(() => card.getByRole('textbox').inputValue()).toBe('今天就要');
  // Changing the tab showed that the draft outlives its card; the reload shows that it also
  // outlives the page. Both the text and the second radio have to come back.
  await page.reload();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${task.projectId}`).tap();
  await card.waitFor();
  if (await closed.isVisible()) await closed.tap();
  await expect.poll(() => card.getByRole('textbox').inputValue()).toBe('今天就要');
  expect(await card.getByRole('radio').nth(1).getAttribute('aria-checked')).toBe('true');

  // The last argument limits the fault to one request, so the second sending gets through without
  // a clear.
  faults.fail('POST /api/tasks/:taskId/reply-input', 503, {}, 1);
  const send = card.getByRole('button', { name: '发送回答' });
  await send.tap();
  await page.getByText('没能发出回答，请检查网络后重试').waitFor();
  // The task is the world's own object, so its question tells the server's state. A failed sending
  // must leave it open.
  expect(task.question).toBeDefined();
  // Now it arrives, though nobody confirms it.
  faults.lose('POST /api/tasks/:taskId/reply-input', 1);
  await send.tap();
  await card.getByText('补一句：今天就要').waitFor();
  expect(task.question).toBeUndefined();
  await card.waitFor({ state: 'detached' });
});

/** The member is writing an answer to the open question above the board. */
async function beginAnswer() {
  const page = await app.open();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId('project-row-proj_member').tap();
  // This locator follows whichever card is open and may match another one later. The id is
  // therefore read once, and the card returned is bound to it. Cutting off the prefix leaves the
  // task's id for the lookup in the world.
  const open = page.locator('[data-testid^="needs-me-card:"][data-open]');
  await open.getByRole('textbox').fill('先别急着定');
  const id = (await open.getAttribute('data-testid')) ?? '';
  const task = app.server.world.tasks.get(id.slice('needs-me-card:'.length));
  if (!task) throw new Error('no such task');
  return { page, card: page.getByTestId(id), task };
}

test('who is writing when somebody else answers hears of it, and can use the words elsewhere', async () => {
  const { world } = app.server;
  const { page, card, task } = await beginAnswer();
  // The first question is settled and a second one put in the same moment. The card still has to
  // show the member's words, read-only, until they are acknowledged, and only then move on to the
  // new question.
  answer(world, task, world.user('agent_paidan'), '第一种');
  ask(world, task, { text: '横的还是竖的？', targetId: 'usr_demo' });

  const known = card.getByRole('button', { name: '知道了' });
  await known.waitFor();
  expect(await card.getByRole('textbox').inputValue()).toBe('先别急着定');
  expect(await card.getByRole('textbox').isEditable()).toBe(false);
  await known.tap();
  await card.getByText('横的还是竖的？').waitFor();
  // The kept words belonged to the settled question, so the new one starts empty. They turn up in
  // the reply on the task's page instead.
  await expect.poll(() => card.getByRole('textbox').inputValue()).toBe('');
  await card.getByTestId('needs-me-head').tap();
  await page.getByTestId('project-task-reply-to-note').tap();
  await expect
    .poll(() => page.getByTestId('project-task-reply-input').inputValue())
    .toBe('先别急着定');
});

test('half an answer that went out as a note is nowhere else any more', async () => {
  const { world } = app.server;
  const { page, card, task } = await beginAnswer();
  await card.getByTestId('needs-me-head').tap();
  // The reply field must be there before the other answer comes in, so that the change happens in
  // front of the member. With the question gone, the text moves from the reply field to the note
  // field.
  await page.getByTestId('project-task-reply-input').waitFor();
  answer(world, task, world.user('agent_paidan'), '第一种');
  await expect
    .poll(() => page.getByTestId('project-task-note-input').inputValue())
    .toBe('先别急着定');
  await page.getByTestId('project-task-note-send').tap();
  await expect.poll(() => task.notes.at(-1)?.text).toBe('先别急着定');
  // A new question makes the card come back. If the sent words were still kept anywhere for this
  // task, its textbox could show them now.
  ask(world, task, { text: '要几份？', targetId: 'usr_demo' });
  await page.goBack();
  await card.getByText('要几份？').waitFor();
  await expect.poll(() => card.getByRole('textbox').inputValue()).toBe('');
});

test('of many questions, each answer brings up the next one where the last one stood', async () => {
  const { world } = app.server;
  const [known] = world.projects.values();
  if (!known) throw new Error('no project');
  // The copy is shallow: members is the same map as in the known project, so the member belongs to
  // the new one too.
  const project = { ...known, id: 'project_trip', name: '春游', updatedAt: Date.now() };
  world.projects.set(project.id, project);
  // Thirteen questions are more than the three answered below, so a next one is waiting each time.
  const asked = Array.from({ length: 13 }, (_, index) => {
    const task = newTask(world, {
      projectId: project.id,
      title: `第${index}站`,
      content: '',
      creatorId: 'usr_demo',
      assigneeId: 'agent_aqi',
      status: 'in_progress',
      startedAt: Date.now(),
      createdAt: index,
    });
    ask(world, task, { text: `第${index}站去哪里？`, targetId: 'usr_demo' });
    // Spreads the waiting times so that the order is certain: number 0 has waited 20 minutes,
    // number 1 has waited 19 and number 12 has waited 8. The loop expects the longest waiting
    // first.
    if (task.question)
      task.question = { ...task.question, since: Date.now() - 60_000 * (20 - index) };
    return task;
  });
  const page = await app.open();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByRole('button', { name: /^春游，/ }).tap();
  // Reading an attribute or a box needs exactly one match, so cards marked data-over are left out
  // even when they are still open.
  const open = page.locator('[data-testid^="needs-me-card:"][data-open]:not([data-over])');
  for (const { taskId } of asked.slice(0, 3)) {
    const card = page.getByTestId(`needs-me-card:${taskId}`);
    await expect.poll(() => open.getAttribute('data-testid')).toBe(`needs-me-card:${taskId}`);
    // The places are compared exactly, so nothing may be moving at either measurement. Without the
    // wait, a position in mid-animation would be taken for the resting one.
    await untilStill(page);
    const top = (await card.boundingBox())?.y;
    await card.getByRole('textbox').fill('海边');
    await card.getByTestId('needs-me-send').tap();
    await card.waitFor({ state: 'detached' });
    await open.waitFor();
    await untilStill(page);
    expect((await open.boundingBox())?.y).toBe(top);
  }
});

test('who answers too late sees at once that the question is settled, though the news of that is late', async () => {
  const { world, faults } = app.server;
  const { page, card, task } = await beginAnswer();
  // The news is held back before the answer is given, so the page goes on showing the question as
  // open. The refusal of the member's own answer is then what tells it otherwise.
  faults.heldKinds.add('*');
  answer(world, task, world.user('agent_paidan'), '第一种');
  await card.getByTestId('needs-me-send').tap();
  await page.getByText(/^没能提交回答：任务状态已经变了/).waitFor();
  await card.getByRole('button', { name: '知道了' }).waitFor();
});
