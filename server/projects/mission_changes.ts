import { post } from '../world/posting';
import type { User } from '../world/user';
import type { World } from '../world/world';
import type { Mission } from './records';
import { cancel } from './task_changes';
import { isOpen, tasksOfMission } from './task_rules';
import { tellProject, updateMissionCard } from './telling';

/** Tells the project, and the card of the mission. */
export function tellMission(world: World, mission: Mission): void {
  mission.updatedAt = Date.now();
  const missionIds = [mission.missionId];
  tellProject(world, mission.projectId, { reason: 'mission_changed', missionIds });
  updateMissionCard(world, mission);
}

export function cancelMission(world: World, mission: Mission, by: User): void {
  mission.status = 'cancelled';
  mission.completedAt = Date.now();
  // The last go first: else they would begin now that nothing holds them up.
  for (const task of tasksOfMission(world, mission.missionId).toReversed()) {
    if (isOpen(task)) cancel(world, task, by);
  }
  tellMission(world, mission);
}

/** Reminds the coordinator to wrap the mission up; without a person it is the service that does. */
export function nudge(world: World, mission: Mission, by?: User): void {
  mission.nudges.push({ at: Date.now(), byId: by?.id, byName: by?.name });
  tellMission(world, mission);
}

/** The coordinator sums the mission up, where it began, too. */
export function wrapUp(world: World, mission: Mission): void {
  mission.status = 'completed';
  mission.completedAt = Date.now();
  mission.summary = summaryOf(world, mission);
  tellMission(world, mission);
  const channel = world.channels.get(mission.sourceChannelId ?? '');
  const text = `**「${mission.name}」收官**\n\n${mission.summary}`;
  if (channel) post(world, channel, world.user(mission.coordinatorAgentId), { text });
}

export function summaryOf(world: World, { missionId }: Mission): string {
  const tasks = tasksOfMission(world, missionId);
  const done = tasks.filter(({ status }) => status === 'done');
  const left = tasks.length - done.length;
  const count = `${done.length} 个任务都已交付${left > 0 ? `，另有 ${left} 个取消` : ''}`;
  const titles = done.map(({ title }) => title).join('、');
  return `${count}：${titles}。\n\n产出和讨论都留在项目里，有遗漏直接在群里说。`;
}
