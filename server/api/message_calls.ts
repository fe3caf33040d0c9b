/*
 * Lets a member read the history of a conversation and forward, recall or roll back single
 * messages. Calls that name a channel get it from `world.channel`, while calls that only name a
 * message search the member's channels through `reachable`. The history calls pass their messages
 * through `messageFor` for the viewer, and the changing calls hand the work to the posting
 * functions.
 */
import type { FastifyInstance } from 'fastify';
import { forbidden, invalid, notFound } from '../core/api_error';
import { type Call, intOf, textOf } from '../core/request_values';
import type { Channel } from '../world/channel';
import { messagesAfter, messagesBefore, type Place } from '../world/history';
import { type Message, messageFor } from '../world/message';
import { post, recall, rollBackTo } from '../world/posting';
import type { ServerContext } from './context';

const PAGE = 50;
const CONTEXT_EACH_WAY = 25;
/** In groups, a message can be taken back this long; a little grace for the way it travelled. */
const RECALL_MS = 120_000 + 5_000;

/** History of a conversation, and what a member does with single messages. */
export function messageCalls(app: FastifyInstance, { world }: ServerContext): void {
  const shownTo = (viewerId: string, messages: readonly Message[]) =>
    messages.map((message) => messageFor(viewerId, message));

  // Finds a message by id alone, walking through the channels and skipping those the viewer
  // doesn't belong to. A message in a foreign channel therefore ends in the same not-found error
  // as an id that doesn't exist, and the caller can't tell the two apart.
  function reachable(messageId: string, viewerId: string): [Channel, Message] {
    for (const channel of world.channels.values()) {
      if (!channel.members.has(viewerId)) continue;
      const message = channel.messages.find((one) => one.id === messageId);
      if (message) return [channel, message];
    }
    throw notFound('消息');
  }

  app.get<Call<'channelId'>>(
    '/api/channels/:channelId/messages',
    async ({ params, query, member }) => {
      const channel = world.channel(params.channelId, member.id);
      // A page holds 50 messages unless the query gives a number, and larger wishes are cut: 80
      // stays 80, 500 becomes 200.
      const limit = Math.min(intOf(query.limit) ?? PAGE, 200);
      // A usable `afterTs` wins over the `before` values. With neither, `messagesBefore` is called
      // without a place.
      const after = placeOf(query.afterTs, query.afterSeq);
      const messages = after
        ? messagesAfter(channel, after, limit, query.projectScope)
        : messagesBefore(
            channel,
            placeOf(query.beforeTs, query.beforeSeq),
            limit,
            query.projectScope,
          );
      return shownTo(member.id, messages);
    },
  );

  app.get<Call<'channelId'>>(
    '/api/channels/:channelId/messages/context',
    async ({ params, query, member }) => {
      const channel = world.channel(params.channelId, member.id);
      const target = channel.messages.find((message) => message.id === query.messageId);
      if (!target) throw notFound('消息');
      // One message more than needed is requested on each side, just to learn whether the history
      // goes on. If 26 come back, the flag is true and the slice drops the one at the far end,
      // leaving 25 next to the target.
      const before = messagesBefore(channel, target, CONTEXT_EACH_WAY + 1);
      const after = messagesAfter(channel, target, CONTEXT_EACH_WAY + 1);
      return {
        messages: shownTo(member.id, [
          ...before.slice(-CONTEXT_EACH_WAY),
          target,
          ...after.slice(0, CONTEXT_EACH_WAY),
        ]),
        targetId: target.id,
        hasMoreBefore: before.length > CONTEXT_EACH_WAY,
        hasMoreAfter: after.length > CONTEXT_EACH_WAY,
      };
    },
  );

  app.get<Call<'messageId'>>('/api/messages/:messageId/card', async ({ params, member }) => {
    const [, message] = reachable(params.messageId, member.id);
    return { cardPayload: message.cardPayload, version: intOf(message.cardPayload?.version) ?? 0 };
  });

  app.post<Call<'messageId'>>(
    '/api/messages/:messageId/forward',
    async ({ params, body, member }) => {
      const [, message] = reachable(params.messageId, member.id);
      const target = world.channel(textOf(body.targetChannelId), member.id);
      if (message.status !== 'done') throw invalid('这条消息不能转发');
      if (target.status === 'dissolved') throw forbidden('该群聊已解散，无法发送消息');
      // Type, text and media are all that is carried over; the card payload and project key of the
      // source stay behind, and the copy is posted for the forwarding member.
      const { msgType, text, media } = message;
      post(world, target, member, { msgType, text, media });
      return {};
    },
  );

  app.post<Call<'messageId'>>('/api/messages/:messageId/recall', async ({ params, member }) => {
    const [channel, message] = reachable(params.messageId, member.id);
    const own = message.senderId === member.id;
    // In a `dm` neither sender nor age is checked. Elsewhere the message must be the member's own
    // and at most 125 seconds old: 125,000 ms still passes, 125,001 ms is refused.
    if (channel.channelType !== 'dm' && !(own && Date.now() - message.ts <= RECALL_MS)) {
      throw forbidden(own ? '发出超过 2 分钟的消息不能撤回' : '只能撤回自己的消息');
    }
    // Recalling a message that is already recalled changes nothing and still succeeds, so a
    // repeated request does no harm.
    if (message.status !== 'recalled') recall(world, channel, message, member);
    return {};
  });

  app.post<Call<'messageId'>>('/api/messages/:messageId/rollback', async ({ params, member }) => {
    const [channel, anchor] = reachable(params.messageId, member.id);
    const agent = world.users.get(channel.peerOf(member.id) ?? '');
    if (agent?.memberType !== 'agent') throw invalid('只有与 Agent 的私聊可以回滚');
    // The rollback has to run before the notice is posted, because the notice reports how many
    // messages were recalled.
    const recalled = rollBackTo(world, channel, anchor, member);
    post(world, channel, member, {
      msgType: 'system',
      text: `${member.name} 回滚了与 ${agent.name} 的会话`,
      projectKey: anchor.projectKey,
      cardPayload: {
        sysEvent: 'rollback',
        actorId: member.id,
        actorName: member.name,
        agentId: agent.id,
        agentName: agent.name,
        rollbackAnchorId: anchor.id,
        recalledCount: recalled.length,
      },
    });
    return { recalledCount: recalled.length, recalledIds: recalled.map((message) => message.id) };
  });
}

/**
 * The time decides whether there is a place at all: a sequence without a time gives undefined,
 * while a time of 1000 without a sequence gives `ts` 1000 and `orderSeq` 0.
 */
function placeOf(ts: string | undefined, seq: string | undefined): Place | undefined {
  const time = intOf(ts);
  return time === undefined ? undefined : { ts: time, orderSeq: intOf(seq) ?? 0 };
}
