import type { ChatDecisionView } from '../../protocol/decision';

export interface PendingDismissal {
  readonly decision: ChatDecisionView;
  /** Called once when it can no longer be undone. */
  readonly onCommit?: () => void;
  /** Runs while it can be undone. */
  timer?: ReturnType<typeof setTimeout>;
}

const undoTime = 5000;

/** Dismissals that the server has not confirmed: first they wait for a change of mind. */
export class PendingDismissals {
  readonly #commit: (dismissal: PendingDismissal) => void;
  readonly #byId = new Map<string, PendingDismissal>();

  constructor(commit: (dismissal: PendingDismissal) => void) {
    this.#commit = commit;
  }

  has(decisionId: string): boolean {
    return this.#byId.has(decisionId);
  }

  countIn(channelId: string): number {
    let count = 0;
    for (const { decision } of this.#byId.values())
      count += Number(decision.channelId === channelId);
    return count;
  }

  add(decision: ChatDecisionView, onCommit?: () => void): void {
    const dismissal: PendingDismissal = { decision, onCommit };
    dismissal.timer = setTimeout(() => this.#close(dismissal), undoTime);
    this.#byId.set(decision.id, dismissal);
  }

  /** The decision, when it was still time. */
  undo(decisionId: string): ChatDecisionView | undefined {
    const dismissal = this.#byId.get(decisionId);
    if (!dismissal?.timer) return undefined;
    this.drop(decisionId);
    return dismissal.decision;
  }

  /** Forgets it without a word to the server; tells whether there was one. */
  drop(decisionId: string): boolean {
    clearTimeout(this.#byId.get(decisionId)?.timer);
    return this.#byId.delete(decisionId);
  }

  /** Ends a committed one; tells whether it still counted. */
  end(dismissal: PendingDismissal): boolean {
    const { id } = dismissal.decision;
    return this.#byId.get(id) === dismissal && this.#byId.delete(id);
  }

  /** Nobody will change their mind any more: in one channel, or in all. */
  flush(channelId?: string): void {
    for (const dismissal of [...this.#byId.values()]) {
      const inChannel = channelId === undefined || dismissal.decision.channelId === channelId;
      if (inChannel && dismissal.timer) this.#close(dismissal);
    }
  }

  clear(): void {
    for (const id of [...this.#byId.keys()]) this.drop(id);
  }

  #close(dismissal: PendingDismissal): void {
    clearTimeout(dismissal.timer);
    dismissal.timer = undefined;
    dismissal.onCommit?.();
    this.#commit(dismissal);
  }
}
