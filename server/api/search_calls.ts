import type { FastifyInstance } from 'fastify';
import { type Call, intOf, type Query } from '../core/request_values';
import type { Channel } from '../world/channel';
import { channelSummary, listedChannels } from '../world/channel_summary';
import type { Message } from '../world/message';
import { isMatch, snippetOf } from '../world/search';
import { userCard } from '../world/user';
import type { ServerContext } from './context';

const HITS = 20;
const CONTACTS = 10;
const MOSAIC_SIZE = 9;

export function searchCalls(app: FastifyInstance, { world }: ServerContext): void {
  const nameOf = (channel: Channel, viewerId: string) =>
    world.users.get(channel.peerOf(viewerId) ?? '')?.name ?? channel.name;

  const mosaicOf = (group: Channel | undefined) =>
    [...(group?.members.keys() ?? [])].slice(0, MOSAIC_SIZE).map((id) => {
      const { name: displayName, avatar, memberType } = world.user(id);
      return { id, displayName, avatar, memberType };
    });

  const hitOf = (channel: Channel, message: Message, viewerId: string, typed: string) => ({
    channelId: channel.id,
    channelName: nameOf(channel, viewerId),
    message,
    snippet: snippetOf(message.text || (message.media?.name ?? ''), typed),
  });

  app.get<Call<'channelId'>>(
    '/api/channels/:channelId/messages/search',
    async ({ params, query, member }) => {
      const channel = world.channel(params.channelId, member.id);
      const found = channel.messages.filter((message) => fits(message, query)).reverse();
      const page = found.slice(0, HITS);
      const hasMore = found.length > page.length;
      const last = page.at(-1);
      return {
        hits: page.map((message) => hitOf(channel, message, member.id, query.keyword ?? '')),
        hasMore,
        ...(hasMore && { nextBeforeTs: last?.ts, nextBeforeSeq: last?.orderSeq }),
      };
    },
  );

  app.get<Call>('/api/search', async ({ query, member }) => {
    const typed = query.q?.trim();
    if (!typed) return { contacts: [], channels: [], messages: [], timedOut: false };
    const mine = listedChannels(world, member.id);
    const friends = world.friends.get(member.id);
    const known = new Set([
      ...(friends?.keys() ?? []),
      ...mine.flatMap((channel) => channel.peerOf(member.id) ?? []),
    ]);
    const contacts = [...known]
      .map((id) => userCard(world.user(id), friends?.get(id)?.remark))
      .filter((card) => isMatch(typed, card.name, card.remark, card.account));
    const messages = mine
      .flatMap((channel) =>
        channel.messages
          .filter((message) => fits(message, { keyword: typed }))
          .map((message) => ({ channel, message })),
      )
      .sort((a, b) => b.message.ts - a.message.ts);
    return {
      contacts: contacts.slice(0, CONTACTS),
      channels: mine
        .map((channel) => channelSummary(world, channel, member.id))
        .filter(({ name, remark }) => isMatch(typed, name, remark))
        .slice(0, HITS)
        .map(({ id, channelType, name, avatar, remark, memberCount, peerId, creatorId }) => ({
          ...{ id, channelType, name, avatar, remark, memberCount, peerId, creatorId },
          mosaic: peerId ? [] : mosaicOf(world.channels.get(id)),
        })),
      messages: messages
        .slice(0, HITS)
        .map(({ channel, message }) => hitOf(channel, message, member.id, typed)),
      timedOut: false,
    };
  });
}

function fits(message: Message, query: Query): boolean {
  const { ts, orderSeq } = message;
  const beforeTs = intOf(query.beforeTs);
  const beforeSeq = intOf(query.beforeSeq) ?? 0;
  return (
    message.status !== 'recalled' &&
    message.msgType !== 'system' &&
    (!query.keyword || isMatch(query.keyword, message.text, message.media?.name)) &&
    (!query.fromId || message.senderId === query.fromId) &&
    (!query.msgType || message.msgType === query.msgType) &&
    ts >= (intOf(query.startTs) ?? 0) &&
    ts <= (intOf(query.endTs) ?? Number.POSITIVE_INFINITY) &&
    (beforeTs === undefined || ts < beforeTs || (ts === beforeTs && orderSeq < beforeSeq))
  );
}
