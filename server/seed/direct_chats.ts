import { Random } from '../core/random';
import { Channel } from '../world/channel';
import type { Draft } from '../world/message';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { writeHistory } from './history';
import { TalkDeck } from './talk';

const MINUTE = 60_000;
const DAY = 24 * 3600_000;
const FAMILY = ['usr_mom', 'usr_dad'];
const FRIENDS = ['usr_song', 'usr_zhao'];

/** Chats of both accounts with people, the livelier ones first. */
export function seedDirectChats(world: World, attachments: readonly Draft[]): void {
  const random = new Random('direct chats');
  const decks = {
    family: new TalkDeck(random, ['family']),
    life: new TalkDeck(random, ['life']),
    work: new TalkDeck(random, ['work', 'engineering', 'mixed']),
  };
  for (const [userId, chats] of [
    ['usr_demo', 96],
    ['usr_demo2', 34],
  ] as const) {
    const friends = [...(world.friends.get(userId)?.keys() ?? [])].filter(
      (id) => userId === 'usr_demo' || id !== 'usr_demo',
    );
    for (const [index, friendId] of friends.slice(0, chats).entries()) {
      const channel = openChat(world, userId, world.user(friendId));
      const topic = FAMILY.includes(friendId)
        ? 'family'
        : FRIENDS.includes(friendId)
          ? 'life'
          : 'work';
      writeHistory(world, channel, random, {
        count: random.between(3, index < 12 ? 90 : 30),
        until: Date.now() - (index ** 1.9 * 3 + random.between(14, 40)) * MINUTE,
        deck: decks[topic],
        speakers: [world.user(userId), world.user(friendId)],
        attachments,
      });
    }
  }
}

export function openChat(world: World, userId: string, peer: User): Channel {
  const begun = Date.now() - 380 * DAY;
  const channel = new Channel(`ch_${userId}_${peer.id}`, 'dm', '', userId, begun);
  channel.join(userId);
  channel.join(peer.id);
  world.channels.set(channel.id, channel);
  return channel;
}
