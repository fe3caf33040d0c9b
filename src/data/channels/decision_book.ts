import { type ChatDecisionView, compareDecisions } from '../../protocol/decision';

/** `unsupported`: the server has no decisions for this channel. */
export type DecisionLoad = 'idle' | 'loading' | 'loaded' | 'failed' | 'unsupported';

/** The open decisions of one channel, as far as the server has listed them. */
export class DecisionBook {
  load: DecisionLoad = 'idle';
  /** Why there is no list to show. */
  error?: string;
  /** The server has more than it listed. */
  hasMore = false;
  /** The link was down since the last fetch. */
  stale = false;
  /** A fetch failed since then. */
  staleFailed = false;

  #rows: readonly ChatDecisionView[] = [];
  #openTotal = 0;
  #fetchSeq = 0;
  #fetching = false;
  /**
   * What happened here while a fetch was on its way, which its answer may not know of: the decision
   * that was opened, or nothing for one that was closed.
   */
  readonly #meanwhile = new Map<string, ChatDecisionView | undefined>();
  #totalMeanwhile?: number;

  /** In the order in which they were asked. */
  get rows(): readonly ChatDecisionView[] {
    return this.#rows;
  }

  /** How many are open by the server's count. */
  get openTotal(): number {
    return this.#openTotal;
  }

  set openTotal(total: number) {
    this.#openTotal = total;
    if (this.#fetching) this.#totalMeanwhile = total;
  }

  get fetching(): boolean {
    return this.#fetching;
  }

  byId(id: string): ChatDecisionView | undefined {
    return this.#rows.find((row) => row.id === id);
  }

  put(decision: ChatDecisionView): void {
    const others = this.#rows.filter((row) => row.id !== decision.id);
    this.#rows = [...others, decision].sort(compareDecisions);
    if (this.#fetching) this.#meanwhile.set(decision.id, decision);
  }

  /** Whether it was listed. */
  remove(id: string): boolean {
    const listed = this.byId(id) !== undefined;
    this.#rows = this.#rows.filter((row) => row.id !== id);
    if (this.#fetching) this.#meanwhile.set(id, undefined);
    return listed;
  }

  /** Returns whether the fetch still counts. */
  beginFetch(): () => boolean {
    this.#fetchSeq += 1;
    const seq = this.#fetchSeq;
    this.#fetching = true;
    this.#meanwhile.clear();
    this.#totalMeanwhile = undefined;
    return () => seq === this.#fetchSeq;
  }

  /** The fetch on its way no longer counts. */
  dropFetch(): void {
    this.#fetchSeq += 1;
    this.#fetching = false;
  }

  endFetch(): void {
    this.#fetching = false;
  }

  /** The server's open decisions with what happened since it was asked. */
  upToDate(listed: readonly ChatDecisionView[]): Map<string, ChatDecisionView> {
    const open = new Map(listed.map((decision) => [decision.id, decision]));
    for (const [id, decision] of this.#meanwhile) {
      if (decision) open.set(id, decision);
      else open.delete(id);
    }
    return open;
  }

  replace(rows: Iterable<ChatDecisionView>, openTotal: number): void {
    this.#rows = [...rows].sort(compareDecisions);
    this.#openTotal = this.#totalMeanwhile ?? openTotal;
  }
}
