import type { Random } from '../core/random';
import type { Task } from '../projects/records';
import type { Draft } from '../world/message';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { longReport } from './texts/reports';
import { questionAbout } from './texts/task_questions';

const TASK_EVENTS = [
  'created',
  'queued',
  'started',
  'completed',
  'cancelled',
  'reopened',
  'execAlert',
  'inputRequested',
  'inputReplied',
];
const REPORTS = 40;

/** What stands in a busy group besides talk: cards of every kind, notes of events, long reports. */
export function specialDrafts(world: World, random: Random): readonly Draft[] {
  const tasks = [...world.tasks.values()].filter((task) => task.assigneeId);
  const agent = world.user('agent_aqi');
  const asking = tasks.find(({ question }) => question?.targetId === 'usr_demo');
  return [
    ...TASK_EVENTS.map((event) => {
      const task = random.pick(tasks);
      return taskCard(world, (event === 'inputRequested' && asking) || task, event);
    }),
    ...['sessionStop', 'sessionReset'].map((sysEvent) =>
      sessionNote(world.user('usr_demo2'), agent, sysEvent),
    ),
    inputRequest(world, agent, asking),
    { msgType: 'system', text: '许诺 加入了群聊' },
    { msgType: 'system', text: '林见 更新了群公告' },
    ...Array.from({ length: REPORTS }, () => ({ text: longReport(random) })),
  ];
}

function taskCard(world: World, task: Task, event: string): Draft {
  const actor = world.user(task.creatorId);
  const assignee = world.users.get(task.assigneeId ?? '');
  const asks = event === 'inputRequested' || event === 'inputReplied';
  return {
    msgType: 'projectTaskCard',
    text: `[任务] ${task.title}`,
    cardPayload: {
      projectId: task.projectId,
      projectName: world.projects.get(task.projectId)?.name,
      taskId: task.taskId,
      taskTitle: task.title,
      event,
      actorId: actor.id,
      actorName: actor.name,
      actorAvatar: actor.avatar,
      assigneeId: assignee?.id,
      assigneeName: assignee?.name,
      queuePosition: event === 'queued' ? 2 : undefined,
      queueReason: event === 'queued' ? 'busy' : undefined,
      summaryPreview: event === 'completed' ? '已完成，测试通过，细节写在文档末尾。' : undefined,
      redispatchCount: event === 'execAlert' ? 3 : undefined,
      question: asks ? (task.question?.text ?? questionAbout(task.title).text) : undefined,
      inputState: asks ? (event === 'inputRequested' ? 'waiting' : 'answered') : undefined,
      inputAnsweredByName: event === 'inputReplied' ? '周宁' : undefined,
      status: task.status,
      ts: task.updatedAt,
      version: 1,
    },
  };
}

function sessionNote(actor: User, agent: User, sysEvent: string): Draft {
  return {
    msgType: 'system',
    text: `${actor.name} · ${agent.name}`,
    cardPayload: {
      sysEvent,
      actorId: actor.id,
      actorName: actor.name,
      agentId: agent.id,
      agentName: agent.name,
    },
  };
}

/** An agent's question to a person, about a task that really waits for the answer. */
function inputRequest(world: World, agent: User, task: Task | undefined): Draft {
  return {
    msgType: 'system',
    text: `${agent.name} 需要你的回答`,
    cardPayload: {
      sysEvent: 'taskInputRequest',
      agentId: agent.id,
      agentName: agent.name,
      projectId: task?.projectId,
      projectName: world.projects.get(task?.projectId ?? '')?.name,
      taskId: task?.taskId,
      taskTitle: task?.title,
      question: task?.question?.text,
      targetName: '林见',
      inputState: 'waiting',
      version: 1,
    },
  };
}
