/*
 * Sends requests about the member's agents and turns the replies into protocol views. Reads and
 * changes of a whole agent go through `readArchive`, while the model calls read the same kind of
 * reply as an `AgentModelView`. Lists come in pages whose cursor the caller passes back for the
 * next one. Nothing is kept between calls.
 */
import { asBool, asMap, asMapList, asText } from '../../core/wire_json';
import { AgentCronJobView, AgentFriendsPage, AgentSkillPage } from '../../protocol/agent_admin';
import { AgentArchiveView, type AgentPatch, agentPatchBody } from '../../protocol/agent_archive';
import { AgentModelView, SubscriptionModelsView } from '../../protocol/model';
import { readPage } from '../../protocol/page';
import { isEmptyBody } from '../../protocol/request_body';
import { path } from './path';
import { mapOrFail, type RestVerbs } from './rest_verbs';

/**
 * Rejects a reply that is not an object before the view reads it, so getting, creating and
 * updating an agent fail with the same message.
 */
const readArchive = (reply: unknown) =>
  AgentArchiveView.fromJson(mapOrFail(reply, '档案响应格式异常'));

/** The member's own agents, with their jobs, friends and skills. */
export const agentApi = (verbs: RestVerbs) => ({
  async getAgentArchive(agentId: string) {
    return readArchive(await verbs.get(path`/api/agents/${agentId}`));
  },

  /** The same agent, read for its model. */
  async getAgent(agentId: string) {
    const reply = await verbs.get(path`/api/agents/${agentId}`);
    return AgentModelView.fromJson(mapOrFail(reply, '模型档案响应格式异常'));
  },

  async createAgent(agent: {
    name: string;
    prompt: string;
    modelRef: string;
    avatar?: string;
    thinkingLevel: string;
    deviceId?: string;
  }) {
    return readArchive(await verbs.post('/api/agents', agent));
  },

  async updateAgent(agentId: string, patch: AgentPatch) {
    const body = agentPatchBody(patch);
    // The check is on the body, not the patch: `{ name: undefined }` has a key but yields nothing
    // to send. As the method is async, callers see a rejected promise.
    if (isEmptyBody(body)) throw new RangeError('updateAgent 不发空 patch');
    return readArchive(await verbs.patch(path`/api/agents/${agentId}`, body));
  },

  async updateAgentModelRef(agentId: string, modelRef: string) {
    const reply = await verbs.patch(path`/api/agents/${agentId}`, { modelRef });
    return AgentModelView.fromJson(mapOrFail(reply, '模型切换响应格式异常'));
  },

  async deleteAgent(agentId: string) {
    const reply = await verbs.delete(path`/api/agents/${agentId}`);
    // A reply that does not say `deleted` counts as not deleted.
    return asBool(asMap(reply)?.deleted) ?? false;
  },

  async pageAgentCronJobs(agentId: string, cursor?: string) {
    const query = { view: 'page', cursor, limit: 50 };
    const reply = await verbs.get(path`/api/agents/${agentId}/cron-jobs`, { query });
    return readPage(reply, 'jobs', AgentCronJobView);
  },

  /** The id of the job that no longer runs. */
  async cancelAgentCronJob(agentId: string, jobId: string) {
    const reply = await verbs.post(path`/api/agents/${agentId}/cron-jobs/cancel`, { jobId });
    // Falls back to the id that was asked for, so a bare reply still names the job.
    return asText(asMap(reply)?.jobId) ?? jobId;
  },

  async pageAgentFriends(agentId: string, page: { cursor?: string; limit: number }) {
    const { cursor, limit } = page;
    const query = { view: 'page', cursor, limit };
    return AgentFriendsPage.fromJson(
      await verbs.get(path`/api/agents/${agentId}/friends`, { query }),
    );
  },

  async pageAgentSkills(agentId: string, cursor?: string) {
    const query = { view: 'page', agentId, cursor, limit: 50 };
    return AgentSkillPage.fromJson(await verbs.get('/api/skills', { query }));
  },

  async listSubscriptionModels(agentId: string) {
    const reply = await verbs.get(path`/api/agents/${agentId}/subscription-models`, {
      query: { families: '1' },
    });
    return SubscriptionModelsView.fromJson(reply);
  },

  /** How many of the member's first 200 agents use one of these models. */
  async countAgentsUsingModels(modelNames: ReadonlySet<string>) {
    // With no names nothing can match, so the request is spared.
    if (modelNames.size === 0) return 0;
    const reply = await verbs.get('/api/agents/mine', {
      query: { view: 'page', status: 'active', limit: 200 },
    });
    const agents = asMapList(asMap(reply)?.agents) ?? [];
    const names = agents.map(({ modelName }) => asText(modelName));
    // Counts agents, not distinct models: names `m`, `n`, none and `m` against a set holding `m`
    // give 2. Agents without a readable name are left out.
    return names.filter((name) => name !== undefined && modelNames.has(name)).length;
  },
});
