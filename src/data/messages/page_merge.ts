import type { Message } from '../../protocol/message';
import type { ReplyPieces } from './pages_on_the_way';
import { compareMessages, scopeKeyOf } from './timeline';

/** Messages in a full page of history; a shorter one ends where the history does. */
export const pageSize = 50;

export interface NewestPage {
  /** The confirmed messages held so far, in their order. */
  readonly held: readonly Message[];
  readonly page: readonly Message[];
  /** What came over the live link since the page was asked for. */
  readonly pieces: ReadonlyMap<string, ReplyPieces>;
  /** The session of the page; none when it holds those of all. */
  readonly scope: string | undefined;
  /** `held` was loaded for the same session. */
  readonly sameScope: boolean;
  /** After this one of `held` some may be missing. */
  readonly unbrokenTo: Message | undefined;
}

/**
 * The messages of a chat after its newest page came. The page is the server's word, but as old as
 * the moment in which it was written: what came over the live link since then stands.
 */
export function mergeNewestPage(newest: NewestPage): Message[] {
  const { held, page, pieces, scope } = newest;
  const heldById = new Map(held.map((message) => [message.id, message]));
  const merged = page.map((message) => {
    const old = heldById.get(message.id);
    const since = pieces.get(message.id);
    return old ? newerCopy(old, message, since) : withPieces(message, since);
  });

  const inPage = new Set(page.map((message) => message.id));
  const start = page.toSorted(compareMessages)[0];
  const older = start ? held.filter((message) => compareMessages(message, start) < 0) : [];
  const later = held.slice(older.length).filter(
    // A reply that the server no longer knows will never end.
    ({ id, status }) => !inPage.has(id) && (status !== 'streaming' || pieces.has(id)),
  );
  if (start && joinsOn(newest, start)) merged.push(...stillTrue(older, newest));
  merged.push(...later);
  return scope === undefined ? merged : merged.filter((message) => scopeKeyOf(message) === scope);
}

/**
 * Whether no message is missing between those held and the page. If any is, paging back from the
 * oldest message held would never bring it: what is older than the page must go and be paged in anew.
 */
function joinsOn({ held, sameScope, unbrokenTo }: NewestPage, start: Message): boolean {
  if (!sameScope || (unbrokenTo && compareMessages(start, unbrokenTo) > 0)) return false;
  return held.some(({ id }) => id === start.id);
}

/** While the link was broken, a reply from before the page may have gone on unheard. */
function stillTrue(older: readonly Message[], { unbrokenTo }: NewestPage): readonly Message[] {
  if (!unbrokenTo) return older;
  return older.slice(older.findLastIndex(({ status }) => status === 'streaming') + 1);
}

function newerCopy(held: Message, page: Message, pieces?: ReplyPieces): Message {
  if (page.status !== 'streaming' || (held.status !== 'streaming' && !pieces)) return page;
  if (held.text.startsWith(page.text)) return held;
  // After a reconnect the held text lacks what was missed.
  if (pieces?.length) return withPieces(page, pieces);
  return held.text.length >= page.text.length ? held : page;
}

/** A page of messages that are not held, with what came since it was asked for. */
export function withLivePieces(
  page: readonly Message[],
  pieces: ReadonlyMap<string, ReplyPieces>,
): readonly Message[] {
  return page.map((message) => withPieces(message, pieces.get(message.id)));
}

/** The reply with the pieces that came since its page was asked for; it may end with the first. */
function withPieces(reply: Message, pieces: ReplyPieces = []): Message {
  const last = pieces.at(-1);
  if (!last || reply.status !== 'streaming') return reply;
  const textOf = (some: ReplyPieces) => some.map(({ text }) => text).join('');
  let known = pieces.length;
  while (!reply.text.endsWith(textOf(pieces.slice(0, known)))) known--;
  const text = reply.text + textOf(pieces.slice(known));
  if (!last.done) return { ...reply, text };
  return { ...reply, text, status: 'done', cardPayload: last.cardPayload ?? reply.cardPayload };
}
