import type { World } from '../world/world';
import type { Escalation, Task, TaskQuestion } from './records';
import { answer, ask } from './task_changes';
import { limitLevel, missionOf } from './task_rules';
import { tellTask } from './telling';

/*
 * What a coordinator does for the tasks of its mission.
 */

type Asked = Omit<TaskQuestion, 'since' | 'targetId' | 'coordinatorId' | 'escalation'>;

/** An agent's question goes to the coordinator of its mission first, unless a person must answer it. */
export function askAround(world: World, task: Task, personId: string, question: Asked): void {
  const mission = question.mustHuman ? undefined : missionOf(world, task);
  const coordinatorId = mission?.coordinatorAgentId;
  ask(world, task, { ...question, coordinatorId, targetId: coordinatorId ?? personId });
}

/** The coordinator answers in place of the person who began the mission. */
export function answerForPerson(world: World, task: Task, replyText: string): void {
  const byId = task.question?.coordinatorId;
  if (!byId) return;
  task.coordinatorNote = { kind: 'answered', text: replyText, byId, at: Date.now() };
  const targetId = missionOf(world, task)?.initiatorId;
  answer(world, task, world.user(byId), replyText, { routeKind: 'coordinator', targetId });
}

/** The question goes on to the person who began the mission. */
export function passOn(world: World, task: Task, escalation: Omit<Escalation, 'at'>): void {
  const { question } = task;
  const mission = missionOf(world, task);
  if (!question?.coordinatorId || !mission) return;
  const { id: targetId, name: inputTargetName } = world.user(mission.initiatorId);
  task.question = { ...question, targetId, escalation: { ...escalation, at: Date.now() } };
  const { by: routeKind, note } = escalation;
  const detail = { routeKind, inputTargetName, targetId, note };
  tellTask(world, task, question.coordinatorId, 'inputEscalated', detail);
}

/** A task has taken longer than it may: its coordinator is asked to look at it. */
export function callToTask(world: World, task: Task): void {
  const byId = missionOf(world, task)?.coordinatorAgentId;
  if (!byId) return;
  const at = Date.now();
  task.coordinatorNote = { kind: 'called', text: '', byId, at };
  const { limitMinutes } = task;
  const detail = { limitMinutes, limitLevel: limitLevel(task, at) };
  tellTask(world, task, task.assigneeId ?? byId, 'overLimit', detail);
}

/** The coordinator has looked at a task over its limit, and gives it more time. */
export function extendLimit(world: World, task: Task, text: string, extendMinutes: number): void {
  const byId = task.coordinatorNote?.byId;
  if (!byId || task.limitMinutes === undefined) return;
  task.coordinatorNote = { kind: 'reviewed', text, byId, at: Date.now(), extendMinutes };
  task.limitBaseMinutes ??= task.limitMinutes;
  task.limitMinutes += extendMinutes;
  tellTask(world, task, byId, 'limitReviewed', { note: text });
  tellTask(world, task, byId, 'limitChanged', { limitMinutes: task.limitMinutes });
}
