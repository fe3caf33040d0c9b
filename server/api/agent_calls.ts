import type { FastifyInstance } from 'fastify';
import { ApiError, forbidden, invalid } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Body, type Call, mapOf, textOf, textsOf } from '../core/request_values';
import type { Agent } from '../world/agent';
import { showRow } from '../world/channel_summary';
import { directChannel, findDirectChannel } from '../world/channels';
import { acquaintancesOf, tellAgentPresence } from '../world/presence';
import { isMatch } from '../world/search';
import { userCard } from '../world/user';
import type { ServerContext } from './context';

/** Agents: their archive, and what an owner does with them. */
export function agentCalls(app: FastifyInstance, { world }: ServerContext): void {
  const modelOf = (modelRef: string) => {
    const offered = world.models.find((model) => model.id === modelRef);
    if (offered) return { modelName: offered.name, vendorId: offered.vendorId, modelState: 'ok' };
    for (const provider of world.providers.values()) {
      const own = provider.models.get(modelRef);
      if (!own) continue;
      const { name, vendorId } = own.settings;
      return { modelName: name, modelProvider: provider.name, vendorId, modelState: 'ok' };
    }
    return { modelState: 'missing' };
  };

  const archiveFor = (viewerId: string, agent: Agent) => {
    const user = world.user(agent.id);
    const owner = world.user(agent.ownerId);
    const device = world.devices.get(agent.hostDeviceId ?? '');
    const model = world.models.find((one) => one.id === agent.modelRef);
    const { allowedTools, ...settings } = agent;
    return {
      ...settings,
      account: user.account,
      name: user.name,
      avatar: user.avatar,
      title: user.title,
      toolPolicy: allowedTools && { allowedTools },
      ...modelOf(agent.modelRef),
      modelReasoning: model?.reasoning,
      modelThinkingLevelMap: model?.thinkingLevelMap,
      hostDeviceName: device?.deviceName,
      hostDeviceOnline: device?.online,
      dmChannelId: findDirectChannel(world, viewerId, agent.id)?.id,
      owner: { id: owner.id, account: owner.account, name: owner.name, avatar: owner.avatar },
    };
  };

  function ownAgent(agentId: string, memberId: string): Agent {
    const agent = world.agent(agentId);
    if (agent.ownerId !== memberId) throw forbidden('只能管理自己的 Agent');
    if (agent.status === 'deleted') throw new ApiError(409, 'AGENT_DEACTIVATED', '该 Agent 已注销');
    return agent;
  }

  app.get<Call>('/api/agents/mine', async ({ query, member }) => {
    const agents = [...world.agents.values()].filter(
      (agent) =>
        agent.ownerId === member.id &&
        (!query.status || agent.status === query.status) &&
        (!query.role || agent.builtinRole === query.role) &&
        (!query.q || isMatch(query.q, world.user(agent.id).name, world.user(agent.id).account)),
    );
    const page = pageOf(agents, (agent) => [agent.createdAt, agent.id], query);
    return {
      agents: page.items.map((agent) => archiveFor(member.id, agent)),
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call<'agentId'>>('/api/agents/:agentId', async ({ params, member }) => {
    const archive = archiveFor(member.id, world.agent(params.agentId));
    return archive.ownerId === member.id ? archive : { ...archive, prompt: '' };
  });

  app.post<Call>('/api/agents', async ({ body, member }) => {
    const name = textOf(body.name).trim();
    if (!name) throw invalid('名字不能为空');
    const id = world.ids.next('agent');
    const host = textOf(body.deviceId);
    const devices = [...world.devices.values()].filter((device) => device.ownerId === member.id);
    const avatar = textOf(body.avatar) || undefined;
    const user = { id, account: id.replace('_', ''), name, avatar, ownerId: member.id };
    world.users.set(id, { ...user, memberType: 'agent' });
    const agent: Agent = {
      id,
      ownerId: member.id,
      createdAt: Date.now(),
      prompt: textOf(body.prompt),
      status: 'active',
      modelRef: textOf(body.modelRef),
      thinkingLevel: textOf(body.thinkingLevel) || 'off',
      hostingEnabled: true,
      projectManage: false,
      hostDeviceId: host || devices.find((device) => device.online)?.deviceId,
    };
    world.agents.set(id, agent);
    world.memories.set(id, { entries: [], diary: [] });
    directChannel(world, member.id, id);
    return archiveFor(member.id, agent);
  });

  app.patch<Call<'agentId'>>('/api/agents/:agentId', async ({ params, body, member }) => {
    const agent = ownAgent(params.agentId, member.id);
    changeProfile(agent.id, body);
    for (const key of ['prompt', 'modelRef', 'thinkingLevel', 'hostDeviceId'] as const) {
      if (typeof body[key] === 'string') agent[key] = body[key];
    }
    for (const key of ['hostingEnabled', 'projectManage'] as const) {
      if (typeof body[key] === 'boolean') agent[key] = body[key];
    }
    if (body.toolPolicy) agent.allowedTools = textsOf(mapOf(body.toolPolicy).allowedTools);
    if (body.autoCompactPct === null) agent.autoCompactPct = undefined;
    if (body.hostDeviceId) tellAgentPresence(world, agent.id);
    return archiveFor(member.id, agent);
  });

  function changeProfile(agentId: string, body: Body): void {
    const user = world.user(agentId);
    if (body.name === undefined && body.avatar === undefined) return;
    user.name = textOf(body.name).trim() || user.name;
    if (typeof body.avatar === 'string') user.avatar = body.avatar;
    const { id, name: displayName, avatar } = user;
    world.push(acquaintancesOf(world, id), 'user.updated', { user: { id, displayName, avatar } });
  }

  app.delete<Call<'agentId'>>('/api/agents/:agentId', async ({ params, member }) => {
    const agent = ownAgent(params.agentId, member.id);
    if (agent.builtinRole) throw new ApiError(409, 'AGENT_BUILTIN', '引导员不能删除');
    agent.status = 'deleted';
    world.user(agent.id).deactivated = true;
    tellAgentPresence(world, agent.id);
    for (const channel of world.channels.values()) {
      if (!channel.members.has(agent.id)) continue;
      for (const memberId of channel.members.keys()) showRow(world, channel, memberId);
    }
    return { deleted: true };
  });

  app.get<Call<'agentId'>>('/api/agents/:agentId/cron-jobs', async ({ params, query, member }) => {
    const { id } = ownAgent(params.agentId, member.id);
    const jobs = world.cronJobs.filter((job) => job.agentId === id);
    const page = pageOf(jobs, (job) => [job.createdAtMs, job.jobId], query);
    return { jobs: page.items, nextCursor: page.nextCursor };
  });

  app.post<Call<'agentId'>>(
    '/api/agents/:agentId/cron-jobs/cancel',
    async ({ params, body, member }) => {
      ownAgent(params.agentId, member.id);
      const index = world.cronJobs.findIndex((job) => job.jobId === body.jobId);
      if (index >= 0) world.cronJobs.splice(index, 1);
      return { jobId: body.jobId };
    },
  );

  app.get<Call<'agentId'>>('/api/agents/:agentId/friends', async ({ params, query }) => {
    const { id, ownerId } = world.agent(params.agentId);
    const friends = new Map(world.friends.get(id));
    if (!friends.has(ownerId)) friends.set(ownerId, { since: world.agent(id).createdAt });
    const page = pageOf([...friends], ([friendId, { since }]) => [since, friendId], query);
    return {
      friends: page.items.map(([friendId, { since }]) => ({
        ...userCard(world.user(friendId)),
        friendSince: since,
      })),
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call<'agentId'>>('/api/agents/:agentId/subscription-models', async ({ params }) => {
    const { id } = world.agent(params.agentId);
    const models = world.models.filter(({ subscription }) => subscription?.agentId === id);
    return {
      state: models.length > 0 ? 'ok' : 'none',
      models: models.map(({ id: modelRef, name, vendorId, subscription }) => ({
        ...subscription,
        modelRef,
        name,
        vendorId,
      })),
    };
  });
}
