import type { Random } from '../core/random';
import type { Channel } from '../world/channel';
import { type Draft, type Message, quoteOf } from '../world/message';
import type { User } from '../world/user';
import type { World } from '../world/world';
import type { Line, TalkDeck } from './talk';

const MINUTE = 60_000;

interface Plan {
  /** How many messages, and when the last one was sent. */
  readonly count: number;
  readonly until: number;
  readonly deck: TalkDeck;
  /** Who speaks; the others only read. */
  readonly speakers: readonly User[];
  /** Messages with attachments that some of the speakers send in between. */
  readonly attachments: readonly Draft[];
  /** How often somebody attaches, quotes or takes back. */
  readonly colour?: number;
}

interface Entry {
  readonly sender: User;
  readonly draft: Draft;
  /** Since the message before. */
  readonly gap: number;
  readonly quotes?: boolean;
  readonly recalled?: boolean;
}

/** Fills a conversation with talk that ends at a given moment. */
export function writeHistory(world: World, channel: Channel, random: Random, plan: Plan): void {
  const entries = entriesOf(random, plan);
  let at =
    Math.round(plan.until) - entries.reduce((total, { gap }, index) => total + (index && gap), 0);
  let before: Message | undefined;
  for (const [index, { sender, draft, gap, quotes, recalled }] of entries.entries()) {
    if (index > 0) at += gap;
    const replyTo = quotes && before ? quoteOf(before) : undefined;
    const message = channel.append(
      world.ids.next('msg'),
      sender,
      replyTo ? { ...draft, replyTo } : draft,
      at,
    );
    if (recalled) {
      message.status = 'recalled';
      message.recalledAt = at + MINUTE;
    }
    before = message;
  }
}

function entriesOf(random: Random, plan: Plan): Entry[] {
  const { count, deck, speakers, attachments, colour = 0.06 } = plan;
  const entries: Entry[] = [];
  while (entries.length < count) {
    const cast = random.sample(speakers, Math.min(speakers.length, 4));
    const pause = random.between(40, 600) * MINUTE;
    for (const [index, line] of deck.next().entries()) {
      const sender = cast[line.speaker % cast.length];
      if (!sender) continue;
      const gap = index === 0 ? pause : random.between(5_000, 3 * MINUTE);
      entries.push(entryOf(sender, line, gap, { random, speakers, colour }));
      if (random.chance(colour)) {
        entries.push({ sender, draft: random.pick(attachments), gap: 20_000 });
      }
    }
  }
  return entries.slice(-count);
}

function entryOf(
  sender: User,
  { text }: Line,
  gap: number,
  { random, speakers, colour }: { random: Random; speakers: readonly User[]; colour: number },
): Entry {
  const named = speakers.length > 2 && random.chance(colour) ? random.pick(speakers) : undefined;
  return {
    sender,
    draft: named ? { text: `@${named.name} ${text}`, mentions: [named.id] } : { text },
    gap,
    quotes: random.chance(colour),
    recalled: random.chance(colour / 6),
  };
}
