import type { Message } from '../../protocol/message';
import type { LiveSince } from './pages_on_the_way';
import { compareMessages, withoutHoles } from './timeline';

/** Messages in a full page of history; a shorter one ends where the history does. */
export const pageSize = 50;

export interface NewestPage {
  /** The confirmed messages held so far of the page's session, in their order. */
  readonly held: readonly Message[];
  readonly page: readonly Message[];
  readonly since: LiveSince;
  /** `held` was loaded for the same session. */
  readonly sameScope: boolean;
  /** From this one of `held` on there may be holes. */
  readonly doubtFrom: Message | undefined;
}

interface MergedPage {
  readonly messages: readonly Message[];
  /** What was held from before the page and does not join on: messages are missing between them. */
  readonly past: readonly Message[];
}

/**
 * The messages of a chat after its newest page came. The page is the server's word, but as old as
 * the moment in which it was written: what came over the live link since then stands.
 */
export function mergeNewestPage(newest: NewestPage): MergedPage {
  const { held, page, since } = newest;
  const heldById = new Map(held.map((message) => [message.id, message]));
  // After a reconnect, the held text of a reply may lack what was missed.
  const isWhole = newest.sameScope && !newest.doubtFrom;
  const merged = page.map((message) => {
    const old = heldById.get(message.id);
    return old ? newerCopy(old, message, since, isWhole) : since.grown(message);
  });

  const inPage = new Set(page.map((message) => message.id));
  const start = page.toSorted(compareMessages)[0];
  const older = start ? held.filter((message) => compareMessages(message, start) < 0) : [];
  const later = held.slice(older.length).filter(
    // A reply that the server no longer knows will never end.
    ({ id, status }) => !inPage.has(id) && (status !== 'streaming' || since.pieces.has(id)),
  );
  merged.push(...later);
  if (start && joinsOn(newest, start)) return { messages: [...older, ...merged], past: [] };
  return { messages: merged, past: newest.sameScope ? withoutHoles(older, newest.doubtFrom) : [] };
}

/**
 * Whether no message is missing between those held and the page. If any is, paging back from the
 * oldest message held would never bring it: what is older than the page must go and be paged in anew.
 */
function joinsOn({ held, sameScope, doubtFrom }: NewestPage, start: Message): boolean {
  if (!sameScope || (doubtFrom && compareMessages(start, doubtFrom) > 0)) return false;
  return held.some(({ id }) => id === start.id);
}

function newerCopy(held: Message, page: Message, since: LiveSince, isWhole: boolean): Message {
  const isOver = held.status !== 'streaming' && !since.pieces.has(page.id);
  // One that has ended grows no more, though the server may tell of the end before its history does.
  if (isOver) return page.status === 'streaming' ? held : page;
  if (page.status === 'streaming' && isWhole && held.text.startsWith(page.text)) return held;
  return since.grown(page, isWhole && page.text.startsWith(held.text) ? held.text : undefined);
}
