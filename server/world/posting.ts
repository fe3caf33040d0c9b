import type { Channel } from './channel';
import { withdrawDecisionsOf } from './decisions';
import type { CardPayload, Draft, Message } from './message';
import type { User } from './user';
import type { World } from './world';

/** Posts a message: it shows at every member, also where the conversation had been hidden. */
export function post(
  world: World,
  channel: Channel,
  sender: User,
  draft: Draft,
  clientMsgId?: string,
): Message {
  const message = channel.append(world.ids.next('msg'), sender, draft, Date.now());
  for (const membership of channel.members.values()) membership.hidden = false;
  const { id: channelId } = channel;
  const others = [...channel.members.keys()].filter((id) => id !== sender.id);
  world.push([sender.id], 'msg.new', { channelId, message, clientMsgId });
  world.push(others, 'msg.new', { channelId, message });
  for (const listener of world.posted) listener(channel, message);
  return message;
}

/** A line about what happened in a conversation, told in the name of whoever did it. */
export const postNote = (world: World, channel: Channel, actor: User, text: string) =>
  post(world, channel, actor, { msgType: 'system', text });

/** Changes cards wherever they stand; `change` gives what is new on one, and nothing for all others. */
export function updateCards(
  world: World,
  change: (card: CardPayload) => CardPayload | undefined,
): void {
  for (const channel of world.channels.values()) {
    for (const message of channel.messages) {
      const news = message.cardPayload && change(message.cardPayload);
      if (!news) continue;
      const version = Number(message.cardPayload?.version ?? 0) + 1;
      message.cardPayload = { ...message.cardPayload, ...news, version };
      world.push(channel.members.keys(), 'msg.update', {
        channelId: channel.id,
        messageId: message.id,
        cardPayload: message.cardPayload,
        version,
      });
    }
  }
}

export function recall(world: World, channel: Channel, message: Message, by: User): void {
  markRecalled(message);
  withdrawDecisionsOf(world, new Set([message.id]));
  world.push(channel.members.keys(), 'msg.recalled', {
    channelId: channel.id,
    messageId: message.id,
    byId: by.id,
    byName: by.name,
  });
}

/** Takes back everything that came after a message in its session; gives what was recalled. */
export function rollBackTo(world: World, channel: Channel, anchor: Message, by: User): Message[] {
  const later = channel.messages
    .slice(channel.messages.indexOf(anchor) + 1)
    .filter((message) => message.status !== 'recalled' && message.projectKey === anchor.projectKey);
  for (const message of later) markRecalled(message);
  withdrawDecisionsOf(world, new Set(later.map((message) => message.id)));
  world.push(channel.members.keys(), 'msg.recalledBatch', {
    channelId: channel.id,
    messageIds: later.map((message) => message.id),
    range: {
      fromTs: anchor.ts,
      fromSeq: anchor.orderSeq,
      projectKey: anchor.projectKey,
      count: later.length,
    },
    byId: by.id,
    byName: by.name,
  });
  return later;
}

function markRecalled(message: Message): void {
  message.status = 'recalled';
  message.recalledAt = Date.now();
}
