/*
 * Creates a task from a few given fields and invents a history to match its status. seedTask fills
 * in the random parts, then finish or run sets times, work and events for done and running tasks;
 * other statuses keep only their creation. What varies comes from the caller's Random and the
 * event ids from the world's counter, so the order of calls shapes the result. Times have to add
 * up, because the time ledger is computed from them.
 */
import type { Random } from '../core/random';
import { previewOf } from '../projects/preview';
import type { Task, TaskStatus } from '../projects/records';
import { newTask } from '../projects/task_changes';
import type { World } from '../world/world';
import { TASK_SUMMARIES, WORK_STEPS } from './texts/project_plans';
import { questionAbout } from './texts/task_questions';

const MINUTE = 60_000;
export const WORKERS = ['agent_aqi', 'agent_xiaoman', 'agent_zhangfang', 'agent_che'];
export const PEOPLE = [
  'usr_demo',
  'usr_demo2',
  'usr_shen',
  'usr_tang',
  'usr_lu',
  'usr_xu',
  'usr_jiang',
];

type Given = Pick<Task, 'projectId' | 'title' | 'status' | 'createdAt'> & Partial<Task>;

/** A task in a given state, with the past that led there. */
export function seedTask(world: World, random: Random, given: Given): Task {
  const { title, status, createdAt } = given;
  // `given` comes last and wins, even where its value is undefined. The random values are drawn
  // all the same, so replacing one does not shift the draws that follow.
  const task = newTask(world, {
    content: `${title}。\n\n完成标准：\n- 相关同事能直接用\n- 改动写进文档\n- 遇到拿不准的地方先问`,
    creatorId: random.pick(PEOPLE),
    assigneeId: assigneeFor(status, random),
    updatedAt: createdAt,
    queueOrder: status === 'queued' ? createdAt : undefined,
    limitMinutes: random.chance(0.4) ? random.pick([30, 60, 120]) : undefined,
    ...given,
  });
  note(world, task, 'created', createdAt, { actorId: task.creatorId });
  if (status === 'done') finish(world, random, task);
  if (status === 'in_progress') run(world, random, task);
  return task;
}

function assigneeFor(status: TaskStatus, random: Random): string | undefined {
  if (status === 'todo') return undefined;
  const isAgents = status === 'in_progress' || status === 'queued';
  return random.pick(isAgents ? WORKERS : [...WORKERS, ...PEOPLE]);
}

function finish(world: World, random: Random, task: Task): void {
  const startedAt = task.createdAt + 10 * MINUTE;
  const worked = random.between(8, 90) * MINUTE;
  // A given doneAt wins; otherwise the end is kept at least a minute in the past. Created 120
  // minutes ago with 90 of work, a task starts 110 minutes ago and ends 20 minutes ago. createdAt
  // must lie more than 11 minutes back, or the end would not come after the start.
  const doneAt = task.doneAt ?? Math.min(startedAt + worked, Date.now() - MINUTE);
  task.startedAt = startedAt;
  task.workedMs = doneAt - startedAt;
  task.doneAt = doneAt;
  task.updatedAt = doneAt;
  task.summary = random.pick(TASK_SUMMARIES);
  note(world, task, 'started', startedAt, { autoStarted: true });
  const isAgents = world.agents.has(task.assigneeId ?? '');
  // Only an agent's mission task gets an exchange with the coordinator. Question and reply fall 4
  // and 5 minutes after the start, inside the shortest drawn work of 8 minutes.
  if (task.missionId && random.chance(0.5) && isAgents)
    coordinate(world, task, startedAt + 4 * MINUTE);
  note(world, task, 'completed', doneAt, { summaryPreview: previewOf(task.summary) });
  if (random.chance(0.4)) {
    // Both bounds have seven hex digits, so the text is seven characters long without padding.
    const commit = random.between(0x1000000, 0xfffffff).toString(16);
    const host = { mine: true, name: '工作室的台式机' };
    task.artifacts.push({ kind: 'commit', name: task.title, commit, note: '已合并到主干', host });
  }
}

/** The coordinator answered a question in place of a person. */
function coordinate(world: World, task: Task, at: number): void {
  const { text: question, options } = questionAbout(task.title);
  // The reply is the first option, or a general sentence if the question offers none.
  const replyText = options?.[0] ?? '先按现在的做法，做完再看要不要改。';
  const answered = { actorId: 'agent_paidan', routeKind: 'coordinator', targetId: 'usr_demo' };
  note(world, task, 'inputRequested', at, { question, targetId: 'usr_demo' });
  note(world, task, 'inputReplied', at + MINUTE, {
    ...answered,
    question,
    replyText,
    durationMs: MINUTE,
  });
  task.lastInputReply = {
    question,
    replyText,
    responderId: 'agent_paidan',
    responderName: world.user('agent_paidan').name,
    repliedAt: at + MINUTE,
  };
}

/** Running tasks are worked on, or wait for the member, or gave up and raised an alert. */
function run(world: World, random: Random, task: Task): void {
  const now = Date.now();
  // At least 10 minutes ago, while the work drawn below is at most 9, so the first stretch always
  // ends before now.
  const startedAt = now - random.between(10, 100) * MINUTE;
  task.startedAt = startedAt;
  task.updatedAt = startedAt;
  task.workedMs = random.between(2, 9) * MINUTE;
  note(world, task, 'started', startedAt, { autoStarted: true });
  // One draw decides: 35% wait for an answer, 10% have raised an alert and the remaining 55% are
  // being worked on.
  const fate = random.next();
  if (fate < 0.35) {
    const { text: question, options } = questionAbout(task.title);
    // The question cannot come before the work already counted. Started 50 minutes ago with 5
    // worked and a draw of 20, it dates from 20 minutes ago, and workedMs grows to 30 so that no
    // time is left unexplained.
    const since = Math.max(startedAt + task.workedMs, now - random.between(3, 40) * MINUTE);
    task.workedMs = since - startedAt;
    const targetId = 'usr_demo';
    const mustHuman = task.missionId !== undefined;
    const recommended = options && 0;
    task.question = { text: question, options, recommended, targetId, since, mustHuman };
    const inputTargetName = world.user(targetId).name;
    note(world, task, 'inputRequested', since, { question, targetId, inputTargetName });
  } else if (fate < 0.45) {
    task.execAlert = { ts: now - 8 * MINUTE, redispatchCount: 2 };
    task.workedMs = now - 8 * MINUTE - startedAt;
    note(world, task, 'execAlert', now - 8 * MINUTE, { redispatchCount: 2 });
  } else {
    // The current stretch begins where the counted work ends, leaving no gap between the two.
    task.workingSince = Math.min(startedAt + task.workedMs, now);
    task.currentStep = { text: random.pick(WORK_STEPS), at: now - random.between(5, 90) * 1000 };
  }
}

function note(
  world: World,
  task: Task,
  event: string,
  ts: number,
  detail: Readonly<Record<string, unknown>> = {},
): void {
  const { taskId, title: taskTitle, assigneeId, creatorId } = task;
  const actorId = assigneeId ?? creatorId;
  const eventId = world.ids.next('ev');
  // `detail` is spread last so that it can replace the actor: "created" names the creator, and the
  // coordinator's reply names the agent that answered.
  task.events.push({ eventId, taskId, event, taskTitle, actorId, ts, ...detail });
}
