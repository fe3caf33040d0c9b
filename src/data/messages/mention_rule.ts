/** Stands for all members of a chat where a member's id is asked for. */
export const everyoneId = 'all';
export const everyoneName = '所有人';

/** A mention that is being typed. */
export interface MentionQuerySegment {
  /** Where its at sign stands. */
  readonly start: number;
  readonly query: string;
}

/** Someone to mention; everybody, with the id "all", has no member. */
export interface MentionCandidate<M> {
  readonly id: string;
  readonly member?: M;
}

export function querySegment(textBeforeCaret: string): MentionQuerySegment | undefined {
  const start = textBeforeCaret.lastIndexOf('@');
  const query = textBeforeCaret.slice(start + 1);
  return start < 0 || /\s/.test(query) ? undefined : { start, query };
}

/** Whom the member can mention: everybody else. */
export function candidates<M extends { readonly id: string }>(
  members: readonly M[],
  ownId: string | undefined,
): readonly M[] {
  return members.filter(({ id }) => id !== '' && id !== ownId);
}

/** What is offered for a query; `members` are those that the member search found for it. */
export function matches<M extends { readonly id: string }>(
  query: string,
  members: readonly M[],
): readonly MentionCandidate<M>[] {
  const found = members.map((member) => ({ id: member.id, member }));
  const meansEveryone = everyoneName.includes(query) || everyoneId.startsWith(query.toLowerCase());
  return meansEveryone ? [{ id: everyoneId }, ...found] : found;
}

/** The composer's text with the picked name between `start` and `end`, and where the caret goes. */
export function insertPick(pick: { start: number; end: number; name: string; text: string }) {
  const { start, end, name, text } = pick;
  const piece = `@${name} `;
  return {
    text: text.slice(0, start) + piece + text.slice(end),
    cursor: start + piece.length,
  };
}

/** The mentions picked for the message that is being written. */
export class MentionRegistry {
  readonly #idsByName = new Map<string, string>();

  register(name: string, userId: string): void {
    this.#idsByName.set(name, userId);
  }

  /** The ids of those whose mention is still in the text. */
  collect(text: string): readonly string[] {
    let rest = text;
    const found = new Set<string>();
    const longestFirst = [...this.#idsByName.keys()].sort((a, b) => b.length - a.length);
    for (const name of longestFirst) {
      // What is found is taken out: "@Anna" does not mention Ann.
      const without = rest.replaceAll(`@${name}`, '\n');
      if (without !== rest) found.add(name);
      rest = without;
    }
    return [...this.#idsByName].filter(([name]) => found.has(name)).map(([, id]) => id);
  }

  clear(): void {
    this.#idsByName.clear();
  }
}
