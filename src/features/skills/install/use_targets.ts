import { useEffect, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { GuideAgentLite } from '../../../protocol/guide_agent';
import type { SheetPickOption } from '../../../widgets/forms/sheet_pick_page';

const shared: SheetPickOption = {
  value: 'machine',
  label: '共享',
  hint: '你名下全体 Agent 可用',
};
const agentPrefix = 'agent:';
const mostAgents = 200;

export interface InstallTargets {
  /** For all agents first, then for one of them each. */
  readonly options: readonly [SheetPickOption, ...SheetPickOption[]];
  readonly note: string;
}

/** Whom a skill can be installed for. Without the agents, there is still the option for all of them. */
export function useTargets(): InstallTargets {
  const client = useProvider(DataProviders.restClient);
  const [targets, setTargets] = useState<InstallTargets>({
    options: [shared],
    note: 'Agent 列表加载中…',
  });
  useEffect(() => {
    let waiting = true;
    const show = (note: string, own: readonly SheetPickOption[] = []) => {
      if (waiting) setTargets({ options: [shared, ...own], note });
    };
    client.fetchMyAgentsPage({ limit: mostAgents }).then(
      ({ agents }) => {
        const active = agents.filter(({ status }) => status === 'active');
        const own = active.map((agent) => ({
          value: agentPrefix + agent.id,
          label: `私有 · ${ownNameOf(agent, active)}`,
          hint: `仅${agent.name}可用`,
        }));
        if (own.length > 0) show('共享装给你名下全体 Agent；私有仅所选 Agent 可用。', own);
        else show('你名下暂无在役 Agent，当前仅可安装为共享。');
      },
      () => show('Agent 列表加载失败，仍可安装为共享。'),
    );
    return () => {
      waiting = false;
    };
  }, [client]);
  return targets;
}

/** Each device has a guide, often of the same name: the device, else the account, tells them apart. */
function ownNameOf(agent: GuideAgentLite, all: readonly GuideAgentLite[]): string {
  const { id, name, hostDeviceName, account } = agent;
  const isAlone = all.every((other) => other.id === id || other.name !== name);
  const mark = hostDeviceName || (account && `@${account}`);
  return isAlone || !mark ? name : `${name} · ${mark}`;
}

/** What the server is told of the chosen option. */
export function levelFor(target: string): { level: string; agentId?: string } {
  return target.startsWith(agentPrefix)
    ? { level: 'agent', agentId: target.slice(agentPrefix.length) }
    : { level: 'machine' };
}
