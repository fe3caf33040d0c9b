/*
 * Reads two lists side by side, then the devices, and puts the result into `myAgents` with one
 * `set`. What `late.ask` gives beside the answer lets a row noted in the meantime win over the
 * answered one, and the device's name and online state are laid over that last. A stale load ends
 * without writing anything.
 */
import type { LateAnswers } from '../../core/late_answers';
import type { DeviceView } from '../../protocol/device';
import type { GuideAgentLite, MyAgentsPage } from '../../protocol/guide_agent';

interface MyAgentsClient {
  fetchMyAgentsPage(page: { role?: string; limit: number }): Promise<MyAgentsPage>;
  listDevices(): Promise<readonly DeviceView[]>;
}

interface MyAgentsLoad {
  client: MyAgentsClient;
  myAgents: {
    readonly late: LateAnswers<GuideAgentLite>;
    set(page: MyAgentsPage, guides: readonly GuideAgentLite[]): void;
  };
  /** Nobody wants the result any more. */
  isStale: () => boolean;
}

const limit = 200;

/** Reads the member's agents and guides with their devices; fails with the server's error. */
export async function refresh({ client, myAgents, isStale }: MyAgentsLoad): Promise<void> {
  const { answer, since } = await myAgents.late.ask(read(client));
  if (isStale()) return;
  const { guides, mine, devices } = answer;
  const byId = new Map(devices.map((device) => [device.deviceId, device]));
  const upToDate = (answered: GuideAgentLite): GuideAgentLite => {
    const agent = since.rowOf(answered.id, answered) ?? answered;
    const device = byId.get(agent.hostDeviceId ?? '');
    if (!device) return agent;
    return { ...agent, hostDeviceName: device.deviceName, hostDeviceOnline: device.online };
  };
  // Guides are kept whatever their status; only the member's page is cut down to active agents.
  const agents = mine.agents.filter((agent) => agent.status === 'active').map(upToDate);
  myAgents.set({ agents, nextCursor: mine.nextCursor }, guides.agents.map(upToDate));
}

async function read(client: MyAgentsClient) {
  const [guides, mine] = await Promise.all([
    client.fetchMyAgentsPage({ role: 'guide', limit }),
    client.fetchMyAgentsPage({ limit }),
  ]);
  // Without guides the devices are not asked for. If that read fails, the agents keep the computer
  // name and state they came with.
  const devices = guides.agents.length > 0 ? await client.listDevices().catch(() => []) : [];
  return { guides, mine, devices };
}
