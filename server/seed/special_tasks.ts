/*
 * Adds hand-written tasks to one project for states that random seeding might miss. Each helper
 * describes a task by the fields that matter, and `add` supplies the rest, works out when the task
 * began and has recall write the matching events. The helpers use tasks returned by earlier calls
 * as blockers or as the work to redo, so the order within a helper counts. The project's missions
 * should exist beforehand, or the tasks are added without one.
 */
import { previewOf } from '../projects/preview';
import { inputOptions, routeKindOf } from '../projects/question_view';
import type { Mission, Task } from '../projects/records';
import { newTask } from '../projects/task_changes';
import { missionsOf } from '../projects/task_rules';
import type { World } from '../world/world';
import { questionAbout } from './texts/task_questions';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** Tasks in the states that chance alone would not surely bring: held back, reworked, stuck, late. */
export function seedSpecialTasks(world: World, projectId: string): void {
  // Defaults stand before `given`, so a caller can replace them, as addQuestions does with
  // createdAt and addRunning with startedAt.
  const add: AddTask = (title, given) => {
    const now = Date.now();
    const task = newTask(world, {
      projectId,
      title,
      content: `${title}，做完以后在这里说明结果。`,
      creatorId: 'usr_demo',
      assigneeId: 'agent_aqi',
      createdAt: now - 30 * HOUR,
      updatedAt: now - HOUR,
      startedAt: given.status === 'todo' ? undefined : beginOf(given, now),
      ...given,
    });
    // Comes after newTask because the events are derived from the finished fields.
    recall(world, task);
    return task;
  };

  // Takes the first two missions; where one is lacking, it is undefined and the helpers leave
  // missionId undefined.
  const [renewal, benefits] = missionsOf(world, projectId);
  addWorkOfPeople(world, projectId, add);
  addRunning(add, renewal);
  addQuestions(add, renewal);
  addHeldByCoordinator(add, benefits);
}

/** When a task began that was worked on without a break until it ended or something stopped it. */
function beginOf(
  { doneAt, question, execAlert, workingSince, workedMs = 0 }: Partial<Task>,
  now: number,
) {
  // Counts back from the moment work stopped, or from the start of the current stretch. An alert
  // 12 minutes ago after 14 minutes of work gives a start 26 minutes ago. Time spent waiting
  // before the work is not known here, so such tasks bring their own startedAt.
  return (doneAt ?? question?.since ?? execAlert?.ts ?? workingSince ?? now) - workedMs;
}

type AddTask = (title: string, given: Partial<Task>) => Task;

/** A task that waits for its creator's word, and one that is done a second time. */
function addWorkOfPeople(world: World, projectId: string, add: AddTask): void {
  const now = Date.now();
  const held = add('给老用户的公开信定稿', {
    status: 'done',
    doneAt: now - 2 * HOUR,
    workedMs: 38 * MINUTE,
    summary: '三个版本都写好了，推荐第二版。**等你确认以后再发出去。**',
    holdAfterDone: true,
    heldSince: now - 2 * HOUR,
  });
  add('把公开信发给老用户', {
    status: 'todo',
    blockedBy: [held.taskId],
  });

  const done = add('整理客服高频问题', {
    status: 'done',
    assigneeId: 'agent_xiaoman',
    doneAt: now - 20 * HOUR,
    workedMs: 52 * MINUTE,
    summary: '整理了 40 个问题，按出现次数排序。',
    artifacts: [
      {
        kind: 'image',
        name: '问题分布图',
        images: [chart(world, `project:${projectId}`)],
        mobileOpenable: true,
      },
    ],
  });
  // The times must nest: work resumed 9 minutes ago, the note was written and delivered a minute
  // later and read a minute after that.
  add('高频问题重新分类', {
    status: 'in_progress',
    assigneeId: 'agent_xiaoman',
    reworkOf: done.taskId,
    workingSince: now - 9 * MINUTE,
    currentStep: { text: '正在合并重复的问题', at: now - MINUTE },
    notes: [
      {
        noteId: 'note_seed_1',
        byId: 'usr_demo',
        text: '退款和退货分开，不要放在一类',
        createdAt: now - 8 * MINUTE,
        toAgentId: 'agent_xiaoman',
        deliveredAt: now - 8 * MINUTE,
        readAt: now - 7 * MINUTE,
      },
    ],
  });
}

/** One is stuck, one over its limit, one waits for what that uses, and one for its computer. */
function addRunning(add: AddTask, mission: Mission | undefined): void {
  const now = Date.now();
  // Has no workingSince, so its work ends at the alert.
  add('迁移旧的推送证书', {
    status: 'in_progress',
    assigneeId: 'agent_zhangfang',
    workedMs: 14 * MINUTE,
    execAlert: { ts: now - 12 * MINUTE, redispatchCount: 3 },
  });
  // Fifty minutes of work against a limit of 30 puts it 20 minutes over. The resource it holds is
  // written exactly as in the next task's wantedResources; change both together.
  add('压测续费接口', {
    status: 'in_progress',
    missionId: mission?.missionId,
    assigneeId: 'agent_che',
    limitMinutes: 30,
    workingSince: now - 50 * MINUTE,
    heldResources: ['测试环境 A'],
    currentStep: { text: '正在逐步提高并发', at: now - 2 * MINUTE },
  });
  // Worked 3 of the 18 minutes since its start. Without the explicit startedAt, beginOf would say
  // it began 3 minutes ago and the waiting would disappear.
  add('回归测试会员中心', {
    status: 'in_progress',
    startedAt: now - 18 * MINUTE,
    workedMs: 3 * MINUTE,
    wantedResources: ['测试环境 A'],
  });
  add('巡检夜间任务', {
    status: 'in_progress',
    assigneeId: 'agent_xunjian',
    startedAt: now - 24 * MINUTE,
    workedMs: 5 * MINUTE,
  });
}

/** The coordinator has most of the questions, the member the one that only a person may answer. */
function addQuestions(add: AddTask, mission: Mission | undefined): void {
  const now = Date.now();
  // Title, assignee, who is asked, and how many minutes ago; fractions are allowed, 0.2 being 12
  // seconds.
  const asked: readonly (readonly [string, string, string, number])[] = [
    ['核对续费页的价格', 'agent_xiaoman', 'agent_paidan', 0.2],
    ['补上续费协议的更新日期', 'agent_aqi', 'agent_paidan', 0.4],
    ['整理海外会员的续费规则', 'agent_zhangfang', 'agent_paidan', 3.5],
    ['写续费活动的短信', 'agent_xiaoman', 'usr_demo', 6],
  ];
  for (const [title, assigneeId, targetId, minutesAgo] of asked) {
    const question = questionAbout(title);
    // Being asked directly is what makes a question one for a person: no coordinatorId, and
    // therefore mustHuman. The other three go to the coordinator.
    const coordinatorId = targetId === 'usr_demo' ? undefined : targetId;
    // Six minutes of work before the question put the earliest start 12 minutes back, after the
    // creation an hour ago. The recommended option is the first, or undefined when the question
    // has no options.
    add(title, {
      status: 'in_progress',
      assigneeId,
      missionId: mission?.missionId,
      parallel: true,
      createdAt: now - HOUR,
      workedMs: 6 * MINUTE,
      question: {
        ...question,
        recommended: question.options && 0,
        targetId,
        coordinatorId,
        mustHuman: !coordinatorId,
        since: now - minutesAgo * MINUTE,
      },
    });
  }
}

function addHeldByCoordinator(add: AddTask, mission: Mission | undefined): void {
  const now = Date.now();
  const texts = add('权益文案定稿', {
    status: 'done',
    assigneeId: 'agent_xiaoman',
    missionId: mission?.missionId,
    doneAt: now - 2 * MINUTE,
    workedMs: 24 * MINUTE,
    summary: '十二条权益都改成了一句话，最长的 18 个字。',
    holdAfterDone: true,
    heldSince: now - 2 * MINUTE,
  });
  add('把新文案放上权益页', {
    status: 'todo',
    missionId: mission?.missionId,
    blockedBy: [texts.taskId],
  });
}

/** What must have happened for the task to be as it is. */
function recall(world: World, task: Task): void {
  const { taskId, title: taskTitle, assigneeId, creatorId, createdAt, startedAt, doneAt } = task;
  const { question } = task;
  // An event without a time did not happen and is left out, so the calls below can list the
  // possible events for any task. The creator is the actor of "created", the assignee of the
  // others. The id is made of task and event name, so it stays unique only while a task has one
  // event of each name.
  const note = (event: string, ts: number | undefined, detail: object = {}) => {
    if (ts === undefined) return;
    const actorId = event === 'created' ? creatorId : (assigneeId ?? creatorId);
    const eventId = `ev_${taskId}_${event}`;
    task.events.push({ eventId, taskId, event, taskTitle, actorId, ts, ...detail });
  };
  note('created', createdAt);
  note('started', startedAt, { autoStarted: true });
  note('execAlert', task.execAlert?.ts, { redispatchCount: task.execAlert?.redispatchCount });
  // Details are evaluated even if the event is then skipped; the guards on `question` keep
  // world.user from being called without a target.
  note('inputRequested', question?.since, {
    question: question?.text,
    inputOptions: question && inputOptions(question),
    inputTargetName: question && world.user(question.targetId).name,
    routeKind: question && routeKindOf(question),
    targetId: question?.targetId,
  });
  note('completed', doneAt, { summaryPreview: previewOf(task.summary) });
  note('held', task.heldSince);
}

function chart(world: World, placeId: string) {
  const url = '/uploads/pictures/IMG_2062.png';
  // Stored under a fixed id, so a second call would replace the entry instead of adding another.
  world.attachments.set('att_chart', { url, fileName: '问题分布图.png', placeId });
  return { attachmentId: 'att_chart', url, width: 1280, height: 720 };
}
