import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { answerOnce } from '../../../data/answer_once';
import type { AgentFriendsPage, MemoryCmdResult } from '../../../protocol/agent_admin';
import type { MemoryDiaryEntryView, MemoryEntryView } from '../../../protocol/memory';
import { memoryFailureOf } from './memory_failure';
import { MemoryPages } from './memory_pages';

/** Somebody whom memories can be about. */
export interface AboutCandidate {
  readonly id: string;
  readonly name: string;
  readonly isAgent: boolean;
  readonly avatar?: string;
}

export function labelOf({ name, isAgent }: Pick<AboutCandidate, 'name' | 'isAgent'>): string {
  return isAgent ? `${name}（Agent）` : name;
}

/** What the agent remembers about somebody, or everything when `about` is empty. */
export interface MemoriesAbout {
  readonly about: string;
  readonly pages: MemoryPages<MemoryEntryView>;
}

interface MemorySetup {
  readonly agentId: string;
  /** The signed-in member. */
  readonly viewer: AboutCandidate;
  readonly memory: {
    listMemory(
      agentId: string,
      page: { aboutUserId?: string; cursor?: string },
    ): Promise<MemoryCmdResult>;
    listDiary(agentId: string, cursor?: string): Promise<MemoryCmdResult>;
    deleteMemory(agentId: string, memoryId: string): Promise<MemoryCmdResult>;
  };
  readonly client: {
    pageAgentFriends(agentId: string, page: { limit: number }): Promise<AgentFriendsPage>;
  };
}

const mostFriends = 200;
const nothing: ReadonlySet<string> = new Set();

/** One agent's memory for its owner, who can have the agent forget single things. */
export class AgentMemoryController {
  readonly diary: MemoryPages<MemoryDiaryEntryView>;
  /** Whom the member wants to read about. */
  readonly about = new ValueNotifier('');
  /** What is on screen: still the choice before, until the first page of the new one is there. */
  readonly shown: ValueNotifier<MemoriesAbout>;
  readonly candidates = new ValueNotifier<readonly AboutCandidate[] | undefined>(undefined);
  /** The memories that are being deleted, and those that are gone, whose rows leave. */
  readonly deleting = new ValueNotifier(nothing);
  readonly deleted = new ValueNotifier(nothing);
  readonly #setup: MemorySetup;
  /** What is to be shown next. */
  #wanted: MemoriesAbout | undefined;

  constructor(setup: MemorySetup) {
    this.#setup = setup;
    const { agentId, memory } = setup;
    this.diary = new MemoryPages({
      ask: (cursor) => memory.listDiary(agentId, cursor),
      itemsOf: ({ diaryEntries }) => diaryEntries,
      keyOf: ({ at, text }) => `${at}|${text}`,
    });
    this.shown = new ValueNotifier(this.#memoriesAbout(''));
  }

  start(): void {
    void this.shown.value.pages.load();
    void this.#loadCandidates();
  }

  /** The link is there again: what has failed without it is asked for once more. */
  async onReconnected(): Promise<void> {
    const failed = [this.shown.value.pages, this.diary].filter(
      ({ failure }) => failure !== undefined,
    );
    await Promise.all(failed.map((pages) => pages.load()));
  }

  async setAbout(about: string): Promise<void> {
    if (about === this.about.value) return;
    this.about.value = about;
    const { value: before } = this.shown;
    const next = about === before.about ? before : this.#memoriesAbout(about);
    this.#wanted = next;
    if (next !== before) {
      const firstPage = next.pages.load();
      if (before.pages.items.length > 0) await firstPage;
    }
    if (this.#wanted === next) this.shown.value = next;
  }

  /** Why it was not deleted; undefined when there is nothing to tell. */
  async delete(memoryId: string): Promise<string | undefined> {
    const { deleting, deleted } = this;
    if (deleting.value.has(memoryId)) return undefined;
    deleting.value = new Set(deleting.value).add(memoryId);
    const { memory, agentId } = this.#setup;
    const asked = memory.deleteMemory(agentId, memoryId);
    const isDeleted = await answerOnce(asked.then(failUnlessDone), () => this.#has(memoryId)).then(
      () => true,
      () => false,
    );
    deleting.value = new Set([...deleting.value].filter((id) => id !== memoryId));
    if (isDeleted) {
      deleted.value = new Set(deleted.value).add(memoryId);
      return undefined;
    }
    const answer = await asked.catch(() => undefined);
    if (answer?.unsent) return '连接未就绪，删除未发出';
    // The member reads about somebody else by now.
    if (!this.shown.value.pages.items.some(({ id }) => id === memoryId)) return undefined;
    const { known, title } = memoryFailureOf(answer?.code ?? '', 'memory');
    return `没能删除这条记忆：${known ? title : '请稍后重试'}`;
  }

  dispose(): void {
    this.#wanted = undefined;
    const { diary, about, shown, candidates, deleting, deleted } = this;
    for (const owned of [diary, about, shown, candidates, deleting, deleted]) owned.dispose();
  }

  /** Whether the agent still remembers it, as far as is known. */
  async #has(memoryId: string): Promise<boolean> {
    const { pages } = this.#memoriesAbout(this.shown.value.about);
    while (pages.failure === undefined && pages.hasMore) await pages.load();
    return pages.failure !== undefined || pages.items.some(({ id }) => id === memoryId);
  }

  #memoriesAbout(about: string): MemoriesAbout {
    const { agentId, memory } = this.#setup;
    const pages = new MemoryPages<MemoryEntryView>({
      ask: (cursor) => memory.listMemory(agentId, { aboutUserId: about, cursor }),
      itemsOf: ({ entries }) => entries,
      keyOf: ({ id }) => id,
    });
    return { about, pages };
  }

  async #loadCandidates(): Promise<void> {
    const { agentId, viewer, client } = this.#setup;
    const { friends } = await client
      .pageAgentFriends(agentId, { limit: mostFriends })
      .catch(() => ({ friends: [] }));
    const others = friends
      .filter(({ user }) => user.id !== viewer.id)
      .map(({ user: { id, name, avatar, memberType } }) => {
        return { id, name, avatar, isAgent: memberType === 'agent' };
      });
    this.candidates.value = [viewer, ...others];
  }
}

/** As the calls to the server do. */
function failUnlessDone({ ok, timedOut, code }: MemoryCmdResult): void {
  if (timedOut) throw KelvoApiError.noReply();
  if (!ok) throw new KelvoApiError({ status: 400, error: '', code });
}
