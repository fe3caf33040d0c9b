import type { FastifyInstance } from 'fastify';
import { invalid } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, type Query, textOf } from '../core/request_values';
import type { Project } from '../projects/records';
import type { Channel } from '../world/channel';
import { isMatch } from '../world/search';
import type { ServerContext } from './context';

/** A direct chat with an agent can be set to a project that both work in. */
export function scopeCalls(app: FastifyInstance, { world }: ServerContext): void {
  const agentOf = (channel: Channel, memberId: string) =>
    world.agents.get(channel.peerOf(memberId) ?? '')?.id;

  const optionsOf = (channel: Channel, memberId: string): Project[] => {
    const agentId = agentOf(channel, memberId);
    if (!agentId) return [];
    return [...world.projects.values()].filter(
      (project) => project.members.has(memberId) && project.members.has(agentId),
    );
  };

  const currentOf = (channel: Channel, memberId: string) => ({
    channelId: channel.id,
    agentId: agentOf(channel, memberId),
    hasOptions: optionsOf(channel, memberId).length > 0,
    selected: channel.projectKey ?? 'none',
    effectiveProjectId: channel.projectKey,
    effectiveProjectName: world.projects.get(channel.projectKey ?? '')?.name,
  });

  const PATH = '/api/channels/:channelId/project-selection';

  app.get<Call<'channelId'>>(PATH, async ({ params, query, member }) => {
    const channel = world.channel(params.channelId, member.id);
    return query.view === 'page'
      ? optionPage(optionsOf(channel, member.id), query)
      : currentOf(channel, member.id);
  });

  function optionPage(projects: readonly Project[], query: Query) {
    const found = projects.filter((project) => !query.q || isMatch(query.q, project.name));
    const page = pageOf(found, (project) => [project.createdAt, project.id], query);
    return {
      options: page.items.map(({ id, name }) => ({ projectId: id, name })),
      nextCursor: page.nextCursor,
    };
  }

  app.put<Call<'channelId'>>(PATH, async ({ params, body, member }) => {
    const channel = world.channel(params.channelId, member.id);
    const projectId = textOf(body.projectId);
    const known = optionsOf(channel, member.id).some((project) => project.id === projectId);
    if (projectId !== 'none' && !known) throw invalid('不能切换到这个项目');
    channel.projectKey = known ? projectId : undefined;
    return currentOf(channel, member.id);
  });

  app.get<Call<'channelId'>>(
    '/api/channels/:channelId/project-summary',
    async ({ params, member }) => {
      const channel = world.channel(params.channelId, member.id);
      const { lastReadSeq } = channel.membershipOf(member.id);
      const keys = new Set(channel.messages.map((message) => message.projectKey));
      return {
        buckets: [...keys].map((projectKey) => {
          const messages = channel.messages.filter((one) => one.projectKey === projectKey);
          const last = messages.at(-1);
          return {
            projectKey,
            lastTs: last?.ts,
            lastOrderSeq: last?.orderSeq,
            lastMsgType: last?.msgType,
            lastPreview: last?.text.slice(0, 40),
            lastSenderId: last?.senderId,
            lastSenderName: last?.senderName,
            unreadCount: messages.filter(
              (one) => one.orderSeq > lastReadSeq && one.senderId !== member.id,
            ).length,
          };
        }),
      };
    },
  );
}
