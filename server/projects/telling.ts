import type { World } from '../world/world';
import { previewOf } from './preview';
import type { Mission, Task } from './records';
import { postTaskCard, updateTaskCards } from './task_cards';
import { blockersOf, countsOf, missionCountsOf, tasksOf, tasksOfMission } from './task_rules';

/** Events that the groups of a project hear of. */
const TOLD_IN_CHAT = ['created', 'completed', 'cancelled', 'inputRequested', 'execAlert'];
/** Events that a member's day counts. */
const PART_OF_TODAY = [
  'completed',
  'inputRequested',
  'inputEscalated',
  'inputReplied',
  'overLimit',
];

interface Change {
  readonly reason: string;
  readonly tasks?: readonly Task[];
  readonly missionIds?: readonly string[];
  readonly channelId?: string;
  readonly bulk?: boolean;
}

/** "project.changed" to everybody in the project, with the counters as they are now. */
export function tellProject(world: World, projectId: string, change: Change): void {
  const project = world.projects.get(projectId);
  if (!project) return;
  const { reason, tasks, missionIds, channelId, bulk } = change;
  const ofTasks = tasks?.flatMap((task) => task.missionId ?? []);
  world.push(project.members.keys(), 'project.changed', {
    projectId,
    reason,
    taskIds: tasks?.map((task) => task.taskId),
    assignees: tasks?.flatMap((task) => task.assigneeId ?? []),
    missionIds: missionIds ?? ofTasks,
    bulk,
    channelId,
    ...(tasks && {
      taskCounts: countsOf(tasksOf(world, projectId)),
      missionCounts: missionCountsOf(world, projectId),
      countsAt: Date.now(),
      today: tasks.some((task) => PART_OF_TODAY.includes(task.events.at(-1)?.event ?? '')),
    }),
  });
}

/** Notes what happened to a task and tells the project, its groups and the card of its mission. */
export function tellTask(
  world: World,
  task: Task,
  actorId: string,
  event: string,
  detail: Readonly<Record<string, unknown>> = {},
): void {
  const { taskId, title: taskTitle } = task;
  const ts = Date.now();
  task.updatedAt = ts;
  task.events.push({
    eventId: world.ids.next('ev'),
    taskId,
    event,
    taskTitle,
    actorId,
    ts,
    ...detail,
  });
  tellProject(world, task.projectId, { reason: 'task_changed', tasks: [task] });
  updateTaskCards(world, task, actorId, event);
  const mission = world.missions.get(task.missionId ?? '');
  if (mission) updateMissionCard(world, mission);
  else if (TOLD_IN_CHAT.includes(event)) postTaskCard(world, task, actorId, event, detail);
}

function missionCardRow(world: World, task: Task) {
  const assignee = world.users.get(task.assigneeId ?? '');
  return {
    taskId: task.taskId,
    title: task.title,
    assigneeId: assignee?.id,
    assigneeName: assignee?.name,
    assigneeAvatar: assignee?.avatar,
    assigneeType: assignee && (assignee.memberType === 'agent' ? 'agent' : 'user'),
    status: task.status,
    autoStarted: task.status === 'in_progress',
    waitingInput: task.question !== undefined,
    blockedByCount: blockersOf(world, task).length,
    queueReason: task.status === 'queued' ? 'busy' : undefined,
  };
}

export function missionCard(world: World, mission: Mission, version: number) {
  const coordinator = world.user(mission.coordinatorAgentId);
  const initiator = world.user(mission.initiatorId);
  const tasks = tasksOfMission(world, mission.missionId);
  return {
    missionId: mission.missionId,
    projectId: mission.projectId,
    projectName: world.projects.get(mission.projectId)?.name,
    name: mission.name,
    status: mission.status === 'active' ? 'in_progress' : mission.status,
    coordinatorAgentId: coordinator.id,
    coordinatorName: coordinator.name,
    coordinatorAvatar: coordinator.avatar,
    initiatorType: 'user',
    initiatorId: initiator.id,
    initiatorName: initiator.name,
    initiatorAvatar: initiator.avatar,
    summaryPreview: previewOf(mission.summary),
    tasks: tasks.map((task) => missionCardRow(world, task)),
    taskTotal: tasks.length,
    version,
    ts: mission.completedAt ?? mission.updatedAt,
    swarm: mission.swarm,
  };
}

/** Sends what changed as a patch upon the version that clients hold. */
export function updateMissionCard(world: World, mission: Mission): void {
  const channel = world.channels.get(mission.sourceChannelId ?? '');
  const message = channel?.messages.find((one) => one.id === mission.cardMessageId);
  if (!channel || !message) return;
  mission.updatedAt = Date.now();
  const before = message.cardPayload?.tasks as readonly object[];
  const known = new Set(before.map((row) => JSON.stringify(row)));
  const baseVersion = Number(message.cardPayload?.version ?? 0);
  const version = baseVersion + 1;
  const card = missionCard(world, mission, version);
  message.cardPayload = card;
  const { status, summaryPreview, taskTotal, ts, swarm } = card;
  world.push(channel.members.keys(), 'msg.update', {
    channelId: channel.id,
    messageId: message.id,
    version,
    cardPatch: {
      baseVersion,
      header: { status, summaryPreview, taskTotal, ts, swarm },
      rows: card.tasks.filter((row) => !known.has(JSON.stringify(row))),
      order: card.tasks.map((task) => task.taskId),
    },
  });
}
