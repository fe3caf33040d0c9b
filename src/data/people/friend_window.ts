import type { FriendGroupCount, FriendsPage } from '../../protocol/friend';
import type { UserCard } from '../../protocol/user_card';
import { emptyGroup, type FriendGroup, withFlatPage, withLetterPage } from './friend_group';

export interface FriendListClient {
  fetchFriendIndex(): Promise<readonly FriendGroupCount[]>;
  fetchFriendsPage(page: { limit: number; letter?: string; cursor?: string }): Promise<FriendsPage>;
}

interface FriendWindowSetup {
  client: FriendListClient;
  /** Takes the friends' cards to where everybody reads them. */
  writeCards: (cards: readonly UserCard[]) => void;
  onChanged: () => void;
}

/** What a refresh changed, for the list to show as coming and going. */
export interface FriendWindowDelta {
  readonly removed: readonly {
    readonly card: UserCard;
    /** Its place under its letter. */
    readonly index: number;
    readonly letter: string;
  }[];
  readonly added: ReadonlySet<string>;
}

const firstLength = 50;
const longestPage = 200;
const rowLimit = 500;
/** A page is asked for when so few loaded rows are left to scroll through. */
const lead = 12;

/**
 * The member's friends by letter. Every letter is there from the start with its number of friends;
 * their cards come as the member scrolls, and go again where the list has grown long.
 */
export class FriendWindow {
  readonly #setup: FriendWindowSetup;
  /** Replaced at each change, and so is each group. */
  #groups: readonly FriendGroup[] = [];
  /** Continues the list that runs through all letters; none when it has ended or was given up. */
  #flatCursor?: string;
  #flatAt = { group: 0, offset: 0 };
  #flatLoading = false;
  /** Where the member is. */
  #focus = 0;
  #delta?: FriendWindowDelta;
  /** Rises when the list is read anew: answers from before are dropped. */
  #generation = 0;

  constructor(setup: FriendWindowSetup) {
    this.#setup = setup;
  }

  get groups(): readonly FriendGroup[] {
    return this.#groups;
  }

  get loadedRows(): number {
    return this.#groups.reduce((sum, group) => sum + group.rows.length, 0);
  }

  /** What the last refresh changed; told once. */
  takeDelta(): FriendWindowDelta | undefined {
    const delta = this.#delta;
    this.#delta = undefined;
    return delta;
  }

  /** Reads the index and the first friends; fails with the server's error. */
  async loadFirst(): Promise<void> {
    const isCurrent = this.#begin();
    const { client } = this.#setup;
    const [index, page] = await Promise.all([
      client.fetchFriendIndex(),
      client.fetchFriendsPage({ limit: firstLength }),
    ]);
    if (!isCurrent()) return;
    this.#groups = index.map(({ letter, n }) => emptyGroup(letter, n));
    this.#flatAt = { group: 0, offset: 0 };
    this.#focus = 0;
    this.#delta = undefined;
    this.#layFlat(page);
  }

  /** Reads again the letters whose number has changed; fails with the server's error. */
  async refresh(): Promise<void> {
    const isCurrent = this.#begin();
    const { client, writeCards, onChanged } = this.#setup;
    const index = await client.fetchFriendIndex();
    if (!isCurrent()) return;
    const changed = index.filter(({ letter, n }) => {
      const group = this.#groupOf(letter);
      return group && group.rows.length > 0 && group.total !== n;
    });
    const pages = await Promise.all(
      changed.map(({ letter }) => client.fetchFriendsPage({ letter, limit: longestPage })),
    );
    if (!isCurrent()) return;

    // What was asked for meanwhile continues lists that are no more.
    this.#begin();
    const fresh = new Map(changed.map(({ letter }, i) => [letter, pages[i] as FriendsPage]));
    const letters = new Set(index.map(({ letter }) => letter));
    this.#delta = deltaOf(this.#groups, fresh, letters);
    this.#groups = index.map(({ letter, n }) => {
      const page = fresh.get(letter);
      if (page) return withLetterPage(emptyGroup(letter, n), page, true);
      return { ...(this.#groupOf(letter) ?? emptyGroup(letter, n)), total: n, failed: false };
    });
    this.#flatCursor = undefined;
    this.#focus = Math.max(0, Math.min(this.#focus, this.#groups.length - 1));
    for (const { friends } of pages) writeCards(friends);
    onChanged();
  }

  /** The row comes into view: loads what is missing around it. */
  want(groupIndex: number, rowIndex: number): void {
    const group = this.#groups[groupIndex];
    if (!group) return;
    this.#focus = groupIndex;
    if (group.failed || group.rows.length >= group.total) return;
    if (rowIndex >= group.rows.length - lead) this.#load(groupIndex, rowIndex);
  }

  retry(groupIndex: number): void {
    const group = this.#groups[groupIndex];
    if (!group) return;
    this.#change(group.letter, { failed: false });
    this.#setup.onChanged();
    this.#load(groupIndex, group.rows.length);
  }

  patch(userId: string, update: (card: UserCard) => UserCard): void {
    for (const group of this.#groups) {
      const at = group.rows.findIndex((row) => row.id === userId);
      const card = group.rows[at];
      if (!card) continue;
      const next = update(card);
      this.#change(group.letter, { rows: group.rows.with(at, next) });
      const looksSame =
        next.name === card.name && next.avatar === card.avatar && next.remark === card.remark;
      if (!looksSame) this.#setup.onChanged();
      return;
    }
  }

  /** Empties the window; its owner tells of it. */
  clear(): void {
    this.#begin();
    this.#groups = [];
    this.#flatCursor = undefined;
    this.#flatAt = { group: 0, offset: 0 };
    this.#focus = 0;
    this.#delta = undefined;
  }

  /** Gives up what is on its way; returns whether what begins now still counts. */
  #begin(): () => boolean {
    this.#generation += 1;
    const generation = this.#generation;
    this.#flatLoading = false;
    this.#groups = this.#groups.map((group) =>
      group.loading ? { ...group, loading: false } : group,
    );
    return () => generation === this.#generation;
  }

  #load(groupIndex: number, rowIndex: number): void {
    const group = this.#groups[groupIndex];
    if (!group) return;
    const { group: flatGroup, offset } = this.#flatAt;
    const continuesFlat = groupIndex === flatGroup && offset >= group.rows.length;
    if (this.#flatCursor !== undefined && continuesFlat) {
      void this.#loadFlat(group.letter, this.#flatCursor, pageLength(rowIndex - group.rows.length));
    } else {
      void this.#loadLetter(group, rowIndex);
    }
  }

  async #loadFlat(letter: string, cursor: string, limit: number): Promise<void> {
    if (this.#flatLoading) return;
    this.#flatLoading = true;
    const generation = this.#generation;
    const page = await this.#setup.client
      .fetchFriendsPage({ cursor, limit })
      .catch(() => undefined);
    if (generation !== this.#generation) return;
    this.#flatLoading = false;
    if (!page) {
      this.#change(letter, { failed: true });
      this.#setup.onChanged();
    } else if (cursor === this.#flatCursor) {
      // Otherwise the group that it continues has been emptied meanwhile.
      this.#layFlat(page);
    }
  }

  async #loadLetter(
    { letter, rows, cursor, loading }: FriendGroup,
    rowIndex: number,
  ): Promise<void> {
    if (loading) return;
    // Rows that came with other letters' have no cursor to go on from: the letter starts again.
    const limit = pageLength(cursor === undefined ? rowIndex : rowIndex - rows.length);
    this.#change(letter, { loading: true });
    const generation = this.#generation;
    const page = await this.#setup.client
      .fetchFriendsPage({ letter, cursor, limit })
      .catch(() => undefined);
    const group = this.#groupOf(letter);
    if (generation !== this.#generation || !group) return;
    if (!page) {
      this.#change(letter, { loading: false, failed: true });
    } else if (cursor !== undefined && cursor !== group.cursor) {
      // The rows that it continues have been let go meanwhile.
      this.#change(letter, { loading: false });
    } else {
      this.#change(letter, withLetterPage(group, page, cursor === undefined));
      this.#setup.writeCards(page.friends);
      this.#evict();
    }
    this.#setup.onChanged();
  }

  #layFlat(page: FriendsPage): void {
    const { groups, end } = withFlatPage(this.#groups, page, this.#flatAt);
    this.#groups = groups;
    this.#flatAt = end;
    this.#flatCursor = page.nextCursor;
    this.#setup.writeCards(page.friends);
    this.#evict();
    this.#setup.onChanged();
  }

  /** Empties the letters farthest from where the member is. */
  #evict(): void {
    while (this.loadedRows > rowLimit) {
      let farthest = -1;
      let distance = 0;
      for (const [i, group] of this.#groups.entries()) {
        if (group.rows.length === 0 || Math.abs(i - this.#focus) <= distance) continue;
        farthest = i;
        distance = Math.abs(i - this.#focus);
      }
      const group = this.#groups[farthest];
      if (!group) return;
      this.#change(group.letter, { rows: [], cursor: undefined, failed: false });
      if (farthest === this.#flatAt.group) this.#flatCursor = undefined;
    }
  }

  #groupOf(letter: string): FriendGroup | undefined {
    return this.#groups.find((group) => group.letter === letter);
  }

  #change(letter: string, change: Partial<FriendGroup>): void {
    this.#groups = this.#groups.map((group) =>
      group.letter === letter ? { ...group, ...change } : group,
    );
  }
}

function pageLength(missing: number): number {
  return Math.min(Math.max(missing + firstLength, firstLength), longestPage);
}

function deltaOf(
  groups: readonly FriendGroup[],
  fresh: ReadonlyMap<string, FriendsPage>,
  letters: ReadonlySet<string>,
): FriendWindowDelta | undefined {
  const known = new Set(groups.flatMap((group) => group.rows.map((card) => card.id)));
  const freshIds = [...fresh.values()].flatMap(({ friends }) => friends.map(({ id }) => id));
  const added = new Set(freshIds.filter((id) => !known.has(id)));
  const removed = groups.flatMap(({ letter, rows }) => {
    const page = fresh.get(letter);
    if (!page && letters.has(letter)) return [];
    const present = new Set(page?.friends.map((card) => card.id));
    // Beyond a page that is not the last, nobody knows who is gone.
    const compared = page?.nextCursor === undefined ? rows : rows.slice(0, page.friends.length);
    return compared.flatMap((card, index) =>
      present.has(card.id) ? [] : [{ card, index, letter }],
    );
  });
  return removed.length > 0 || added.size > 0 ? { removed, added } : undefined;
}
