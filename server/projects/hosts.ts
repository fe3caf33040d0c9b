import type { Device } from '../world/agent';
import { tellAgentPresence } from '../world/presence';
import type { World } from '../world/world';
import { pause, resume } from './task_changes';
import { tellProject } from './telling';

/** A computer goes away or comes back: the agents on it with it, and the tasks that they work on stop or go on. */
export function setHostOnline(world: World, device: Device, online: boolean): void {
  device.online = online;
  device.selfOnline = online;
  device.lastSeenAt = Date.now();
  const agents = [...world.agents.values()].filter(
    ({ hostDeviceId }) => hostDeviceId === device.deviceId,
  );
  for (const { id } of agents) {
    tellAgentPresence(world, id);
    for (const task of world.tasks.values()) {
      if (task.assigneeId !== id || task.status !== 'in_progress') continue;
      if (online) resume(task);
      else pause(task);
      tellProject(world, task.projectId, { reason: 'task_changed', tasks: [task] });
    }
  }
}
