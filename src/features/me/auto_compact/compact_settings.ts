import { ChangeNotifier } from '../../../core/notifier';
import { answerOnce } from '../../../data/answer_once';
import type { OwnReads } from '../../../data/link/steady_reads';
import type { MyAutoCompactAgentItem, MyAutoCompactView } from '../../../protocol/my_settings';

interface CompactClient {
  getMyAutoCompact(page?: { cursor?: string; limit?: number }): Promise<MyAutoCompactView>;
  resetAgentAutoCompact(agentId: string): Promise<void>;
}

const mostAtOnce = 200;

/** The default line as the page found it, and the agents that have one of their own. */
export class CompactSettings extends ChangeNotifier {
  readonly #client: CompactClient;
  readonly #reads: OwnReads;
  phase: 'loading' | 'ready' | 'failed' = 'loading';
  defaultPct = 0;
  agents: readonly MyAutoCompactAgentItem[] = [];
  moreFailed = false;
  /** The agent that is on its way back to the default. */
  reverting: string | undefined;
  readonly #leaving = new Set<string>();
  #loadingMore = false;
  #nextCursor: string | undefined;
  #disposed = false;

  constructor(client: CompactClient, reads: OwnReads) {
    super();
    this.#client = client;
    this.#reads = reads;
  }

  get hasMore(): boolean {
    return this.#nextCursor !== undefined;
  }

  isLeaving(agentId: string): boolean {
    return this.#leaving.has(agentId);
  }

  /** Also after a failure. Never fails. */
  load(): Promise<void> {
    return this.#reads.readFor(this, () => this.#loadFirst());
  }

  /** The next page, also after it failed. */
  async more(): Promise<void> {
    if (this.#loadingMore || this.#nextCursor === undefined) return;
    this.#loadingMore = true;
    this.moreFailed = false;
    this.notify();
    const view = await this.#client
      .getMyAutoCompact({ cursor: this.#nextCursor })
      .catch(() => undefined);
    this.#loadingMore = false;
    if (view) this.#append(view);
    else this.moreFailed = true;
    this.notify();
  }

  /** Lets the agent follow the default again, one at a time. Fails with the server's error. */
  async revert(agentId: string): Promise<void> {
    if (this.reverting !== undefined) return;
    this.reverting = agentId;
    this.notify();
    try {
      await answerOnce(this.#client.resetAgentAutoCompact(agentId), async () => {
        const { agents, nextCursor } = await this.#client.getMyAutoCompact({ limit: mostAtOnce });
        return nextCursor !== undefined || agents.some((agent) => agent.agentId === agentId);
      });
      this.#leaving.add(agentId);
    } finally {
      this.reverting = undefined;
      this.notify();
    }
  }

  /** The row has left the screen. */
  rowGone(agentId: string): void {
    this.#leaving.delete(agentId);
    this.agents = this.agents.filter((agent) => agent.agentId !== agentId);
    this.notify();
  }

  override dispose(): void {
    this.#disposed = true;
    this.#reads.stopTrying(this);
    super.dispose();
  }

  async #loadFirst(): Promise<void> {
    try {
      const view = await this.#client.getMyAutoCompact();
      this.defaultPct = view.defaultPct;
      this.#append(view);
      this.phase = 'ready';
    } catch (error) {
      if (this.#disposed) return;
      this.phase = 'failed';
      throw error;
    } finally {
      this.notify();
    }
  }

  #append({ agents, nextCursor }: MyAutoCompactView): void {
    const known = new Map([...this.agents, ...agents].map((agent) => [agent.agentId, agent]));
    this.agents = [...known.values()];
    this.#nextCursor = nextCursor;
  }
}
