import { ChangeNotifier } from '../../../core/notifier';
import type { MyAutoCompactAgentItem, MyAutoCompactView } from '../../../protocol/my_settings';

interface CompactClient {
  getMyAutoCompact(page?: { cursor?: string }): Promise<MyAutoCompactView>;
  resetAgentAutoCompact(agentId: string): Promise<void>;
}

/** The default line as the page found it, and the agents that have one of their own. */
export class CompactSettings extends ChangeNotifier {
  readonly #client: CompactClient;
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

  constructor(client: CompactClient) {
    super();
    this.#client = client;
  }

  get hasMore(): boolean {
    return this.#nextCursor !== undefined;
  }

  isLeaving(agentId: string): boolean {
    return this.#leaving.has(agentId);
  }

  /** Also after a failure. Never fails. */
  async load(): Promise<void> {
    const view = await this.#client.getMyAutoCompact().catch(() => undefined);
    if (this.#disposed) return;
    this.phase = view ? 'ready' : 'failed';
    if (view) {
      this.defaultPct = view.defaultPct;
      this.#append(view);
    }
    this.notify();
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
      await this.#client.resetAgentAutoCompact(agentId);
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
    super.dispose();
  }

  #append({ agents, nextCursor }: MyAutoCompactView): void {
    const known = new Map([...this.agents, ...agents].map((agent) => [agent.agentId, agent]));
    this.agents = [...known.values()];
    this.#nextCursor = nextCursor;
  }
}
