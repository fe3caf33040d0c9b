/*
 * Turns a task's question into the fields that clients see: its stage, its options and the route
 * to whoever answers. The stage tells who has the question now, while the route kind tells where
 * it was sent first.
 */
import type { World } from '../world/world';
import type { Task, TaskQuestion } from './records';
import { isWithCoordinator, missionOf } from './task_rules';

/** A task's question as its rows carry it. */
export function inputFields(world: World, task: Task) {
  const { question } = task;
  if (!question) return {};
  const route = routeOf(world, task);
  return {
    inputStage: stageOf(task),
    inputOptions: inputOptions(question),
    inputRoute: route,
    inputRouteLite: {
      humanTargetId: route?.humanTargetId,
      coordinatorId: question.coordinatorId,
      escalatedBy: question.escalation?.by,
      escalatedAt: question.escalation?.at,
    },
  };
}

export const stageOf = (task: Task) => (isWithCoordinator(task) ? 'coordinator' : 'human');

/**
 * An escalated question keeps its coordinatorId, so its kind stays "coordinator" even when a
 * person has to answer.
 */
export const routeKindOf = ({ mustHuman, coordinatorId }: Omit<TaskQuestion, 'since'>) =>
  mustHuman ? 'mustHuman' : coordinatorId ? 'coordinator' : 'human';

/** How the question finds who answers it, and who would if the coordinator does not. */
export function routeOf(world: World, task: Task) {
  const { question } = task;
  if (!question) return undefined;
  const { targetId, mustHuman, coordinatorId, escalation } = question;
  // While the coordinator has the question, targetId is the coordinator, so the person is looked
  // up in the mission; afterwards targetId is that person.
  return {
    routeKind: routeKindOf(question),
    humanTargetId: isWithCoordinator(task) ? missionOf(world, task)?.initiatorId : targetId,
    mustHuman,
    coordinatorId,
    escalation,
  };
}

export const inputOptions = ({ options, recommended }: Omit<TaskQuestion, 'since'>) =>
  options && { options: options.map((label) => ({ label })), recommended };
