import type { Channel } from './channel';
import type { Message } from './message';

/** A place in a conversation: messages are ordered by time, then by sequence. */
export interface Place {
  readonly ts: number;
  readonly orderSeq: number;
}

/** The project scope of a request: a project's id, "none" for the plain chat, or absent for all. */
type Scope = string | undefined;

const inScope = (message: Message, scope: Scope) =>
  scope === undefined || (message.projectKey ?? 'none') === scope;

/** Up to `limit` messages right before the place, or the newest ones without it; oldest first. */
export function messagesBefore(
  channel: Channel,
  place: Place | undefined,
  limit: number,
  scope?: Scope,
) {
  const page: Message[] = [];
  const end = place ? firstFrom(channel.messages, place) : channel.messages.length;
  for (let index = end - 1; index >= 0 && page.length < limit; index--) {
    const message = channel.messages[index];
    if (message && inScope(message, scope)) page.push(message);
  }
  return page.reverse();
}

/** Up to `limit` messages right after the place, oldest first. */
export function messagesAfter(channel: Channel, place: Place, limit: number, scope?: Scope) {
  const start = firstFrom(channel.messages, { ts: place.ts, orderSeq: place.orderSeq + 1 });
  const page: Message[] = [];
  for (let index = start; index < channel.messages.length && page.length < limit; index++) {
    const message = channel.messages[index];
    if (message && inScope(message, scope)) page.push(message);
  }
  return page;
}

/** Index of the first message that stands at the place or after it. */
function firstFrom(messages: readonly Message[], place: Place): number {
  let low = 0;
  let high = messages.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    const message = messages[middle];
    const before =
      message !== undefined &&
      (message.ts < place.ts || (message.ts === place.ts && message.orderSeq < place.orderSeq));
    if (before) low = middle + 1;
    else high = middle;
  }
  return low;
}
