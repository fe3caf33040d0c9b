/*
 * Lets a member list, rename and remove their own computers. `deviceOf` guards the calls that name
 * one device, and `deviceView` shapes what is returned by counting the agents hosted there. Agents
 * with a built-in role, the guides, are counted apart because they do not stand in the way of
 * removal.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, invalid, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, textOf } from '../core/request_values';
import type { Device } from '../world/agent';
import type { ServerContext } from './context';

/** The computers on which a member's agents run. */
export function deviceCalls(app: FastifyInstance, { world }: ServerContext): void {
  const agentsOn = (device: Device) =>
    [...world.agents.values()].filter(
      (agent) => agent.hostDeviceId === device.deviceId && agent.status !== 'deleted',
    );
  const guidesOn = (device: Device) => agentsOn(device).filter((agent) => agent.builtinRole);

  // With three agents left on a device, one of them a guide, `agentCount` is 2 and `hasGuide` is
  // true.
  const deviceView = (device: Device) => ({
    ...device,
    agentCount: agentsOn(device).length - guidesOn(device).length,
    hasGuide: guidesOn(device).length > 0,
  });

  function deviceOf(deviceId: string, memberId: string): Device {
    const device = world.devices.get(deviceId);
    // A missing device and one of another owner give the same answer.
    if (device?.ownerId !== memberId) throw notFound('设备');
    return device;
  }

  app.get<Call>('/api/devices', async ({ query, member }) => {
    const own = [...world.devices.values()].filter((device) => device.ownerId === member.id);
    // The negated time puts the device seen last in front in ascending order; the id separates
    // equal times.
    const page = pageOf(own, (device) => [-device.lastSeenAt, device.deviceId], query);
    return { devices: page.items.map(deviceView), nextCursor: page.nextCursor };
  });

  app.patch<Call<'deviceId'>>('/api/devices/:deviceId', async ({ params, body, member }) => {
    const device = deviceOf(params.deviceId, member.id);
    const name = textOf(body.deviceName).trim();
    // Spreading counts code points, so an emoji stored as two UTF-16 units counts as one.
    if (!name || [...name].length > 64) throw invalid('设备名须为 1 到 64 个字');
    device.deviceName = name;
    return deviceView(device);
  });

  app.delete<Call<'deviceId'>>('/api/devices/:deviceId', async ({ params, member }) => {
    const device = deviceOf(params.deviceId, member.id);
    // Both refusals come before the first change, so a refused removal leaves everything as it
    // was.
    if (device.selfOnline) throw new ApiError(409, 'DEVICE_ONLINE', '账号在这台电脑上还在线');
    const { agentCount } = deviceView(device);
    if (agentCount > 0) {
      throw new ApiError(409, 'DEVICE_HAS_AGENTS', '这台电脑上还有数字同事', { agentCount });
    }
    // Guides go with their computer: the agent is marked deleted and its user deactivated, but
    // both records stay.
    for (const guide of guidesOn(device)) {
      guide.status = 'deleted';
      world.user(guide.id).deactivated = true;
    }
    world.devices.delete(device.deviceId);
    return {};
  });
}
