import { agentPresence } from '../world/presence';
import type { World } from '../world/world';
import { previewOf } from './preview';
import { inputFields } from './question_view';
import type { Task } from './records';
import {
  blockersOf,
  endedAt,
  governs,
  isOpen,
  isWithCoordinator,
  limitLevel,
  releaserOf,
  tasksOf,
  workedMs,
} from './task_rules';
import { timeLedgerOf } from './time_ledger';

const LISTED_DEPS = 5;

/** People that a reply names, by id. */
export function peopleRefs(world: World, ids: Iterable<string | undefined>) {
  const users = [...new Set(ids)].flatMap((id) => (id && world.users.get(id)) || []);
  return Object.fromEntries(
    users.map(({ id, name, avatar, memberType, ownerId }) => [
      id,
      {
        name,
        avatar,
        memberType: memberType === 'agent' ? 'agent' : 'user',
        ownerName: ownerId && world.user(ownerId).name,
      },
    ]),
  );
}

export const taskRef = ({ taskId, title, status }: Task) => ({ taskId, title, status });

/** A task as a member sees it in lists and lanes. */
export function taskRow(world: World, task: Task, viewerId: string) {
  const {
    workedMs: _past,
    workingSince,
    question,
    heldSince,
    holdRelease,
    events,
    notes,
    ...own
  } = task;
  const now = Date.now();
  const project = world.project(task.projectId, viewerId);
  const assignee = world.users.get(task.assigneeId ?? '');
  const blockers = blockersOf(world, task);
  const govern = governs(project, viewerId) || task.creatorId === viewerId;
  const canAddNote = task.status === 'in_progress' && assignee?.memberType === 'agent';
  return {
    ...own,
    ...queueFields(world, task),
    assigneeType: assignee && (assignee.memberType === 'agent' ? 'agent' : 'user'),
    summaryPreview: previewOf(task.summary),
    waitingInput: question !== undefined,
    waitingQuestion: question?.text,
    questionPreview: question?.text.slice(0, 80),
    waitingTargetId: question?.targetId,
    waitingSince: question?.since,
    ...inputFields(world, task),
    depOpen: blockers.length,
    waitingOn: isOpen(task) ? blockers.slice(0, LISTED_DEPS).map(taskRef) : [],
    waitingOnSince: blockers.length > 0 ? task.createdAt : undefined,
    reworkOf: reworkOf(world, task),
    ...resourceFields(world, task),
    parallelEffective: task.parallel ?? false,
    currentStep: task.currentStep && {
      taskId: task.taskId,
      agentId: task.assigneeId,
      ...task.currentStep,
    },
    ...clockFields(world, task, now),
    held: heldSince && {
      since: heldSince,
      releaserId: releaserOf(world, task),
      downstream: downstreamOf(world, task).map(({ taskId, title }) => ({ taskId, title })),
    },
    holdRelease,
    releaseWait: releaseWait(world, blockers),
    canRelease: heldSince !== undefined && govern,
    canRestart: canAddNote && govern,
    canEditContent: ['todo', 'queued'].includes(task.status) && govern,
    canAddNote,
    notesAccepted: canAddNote,
    notesTotal: notes.length,
    missionName: world.missions.get(task.missionId ?? '')?.name,
    coordinatorId: world.missions.get(task.missionId ?? '')?.coordinatorAgentId,
    totalMs: (endedAt(task) ?? now) - task.createdAt,
  };
}

/** The same with everything that the task's own page shows. */
export function taskDetail(world: World, task: Task, viewerId: string) {
  const deps = task.blockedBy.flatMap((id) => world.tasks.get(id) ?? []);
  const reworks = tasksOf(world, task.projectId).filter((one) => one.reworkOf === task.taskId);
  const now = Date.now();
  const working = workedMs(task, now);
  const people = [task.creatorId, task.assigneeId, task.question?.targetId, viewerId];
  return {
    ...taskRow(world, task, viewerId),
    deps: deps.slice(0, LISTED_DEPS).map(taskRef),
    depsMore: Math.max(0, deps.length - LISTED_DEPS),
    notes: task.notes.slice(-5),
    reworks: reworks.map(({ taskId, title, status, assigneeId }, index) => ({
      taskId,
      title,
      status,
      assigneeId,
      round: index + 1,
      reworkOf: task.taskId,
    })),
    reworksTotal: reworks.length,
    usage: working > 0 ? usageFor(working) : undefined,
    timeLedger: timeLedgerOf(task, now),
    people: peopleRefs(world, people),
  };
}

/** Model usage grows with the worked time. */
export function usageFor(worked: number) {
  const requests = Math.ceil(worked / 45_000);
  return {
    requests,
    inputTokens: requests * 5200,
    outputTokens: requests * 640,
    cacheReadTokens: requests * 18_400,
    cacheWriteTokens: requests * 900,
  };
}

export const downstreamOf = (world: World, task: Task): Task[] =>
  tasksOf(world, task.projectId).filter((one) => one.blockedBy.includes(task.taskId));

/** A finished task among the blockers waits for somebody to release it. */
function releaseWait(world: World, blockers: readonly Task[]) {
  const held = blockers.find((blocker) => blocker.heldSince !== undefined);
  return held && { taskId: held.taskId, releaserId: releaserOf(world, held) };
}

function reworkOf(world: World, task: Task) {
  const original = world.tasks.get(task.reworkOf ?? '');
  return original && { taskId: original.taskId, title: original.title, round: 1 };
}

function resourceFields(world: World, task: Task) {
  const holderOf = (name: string) =>
    tasksOf(world, task.projectId).find((one) => one.heldResources?.includes(name));
  const waiting = task.wantedResources?.map((name) => {
    const holder = holderOf(name);
    return { name, heldBy: holder && taskRef(holder) };
  });
  return {
    heldResourcesSince: task.heldResources && task.startedAt,
    waitingResources: waiting,
    waitingResourcesSince: waiting && task.startedAt,
  };
}

function queueFields(world: World, task: Task) {
  const others = tasksOf(world, task.projectId).filter(
    (one) => one.assigneeId === task.assigneeId && one !== task,
  );
  const running = others.filter((one) => one.status === 'in_progress');
  if (task.status !== 'queued') return { concurrentCount: running.length };
  const ahead = others.filter(
    (one) => one.status === 'queued' && (one.queueOrder ?? 0) < (task.queueOrder ?? 0),
  );
  return {
    queuePos: ahead.length + 1,
    queueAhead: ahead.length,
    runningTitle: running[0]?.title,
    queueReason: 'busy',
    concurrentCount: running.length,
  };
}

function clockFields(world: World, task: Task, now: number) {
  const { assigneeId } = task;
  const isStalled =
    task.status === 'in_progress' &&
    assigneeId !== undefined &&
    world.agents.has(assigneeId) &&
    agentPresence(world, assigneeId).state === 'offline';
  const device = world.devices.get(world.agents.get(assigneeId ?? '')?.hostDeviceId ?? '');
  return {
    workedMs: task.startedAt === undefined ? undefined : workedMs(task, now),
    workedAt: now,
    clockRunning: task.workingSince !== undefined,
    pauseKind: isStalled
      ? 'offline'
      : task.question
        ? isWithCoordinator(task)
          ? 'coordinator'
          : 'input'
        : task.execAlert
          ? 'alert'
          : undefined,
    limitLevel: limitLevel(task, now),
    hostOffline: isStalled
      ? { since: device?.lastSeenAt ?? now, deviceName: device?.deviceName }
      : undefined,
  };
}
