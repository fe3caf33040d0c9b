import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import type { PendingApprovalView } from '../../../protocol/friend';
import type { ContactsApplyAction } from '../rows/contacts_apply_row';

interface Social {
  readonly changes: Listenable;
  readonly pending: readonly PendingApprovalView[];
  readonly loaded: boolean;
  handleApproval(approval: PendingApprovalView, approve: boolean): Promise<void>;
}

export interface NewFriendsRow {
  readonly approval: PendingApprovalView;
  /** What the member is answering. */
  readonly busy?: ContactsApplyAction;
  /** What they have answered, here on this page. */
  readonly outcome?: ContactsApplyAction;
  /** It came while the list was on screen. */
  readonly fresh: boolean;
  readonly leaving: boolean;
}

/**
 * What waits for the member's yes or no. An answered row stays in its place with its result. New ones wait while a
 * finger is on the list or an answer is on its way, so that nothing moves under a tap.
 */
export class NewFriendsList {
  readonly rows = new ValueNotifier<readonly NewFriendsRow[]>([]);
  /** Rows that disappear are seen to do so. */
  animates = true;
  readonly #social: Social;
  readonly #stop: Unsubscribe;
  #touched = false;
  /** There was a list to compare with. */
  #begun = false;

  constructor(social: Social) {
    this.#social = social;
    this.#stop = social.changes.listen(() => this.#sync());
    this.#sync();
  }

  dispose(): void {
    this.#stop();
    this.rows.dispose();
  }

  set touched(touched: boolean) {
    this.#touched = touched;
    if (!touched) this.#sync();
  }

  /** Fails with the server's error, and the row can be answered again. */
  async answer({ approval }: NewFriendsRow, action: ContactsApplyAction): Promise<void> {
    const { refId } = approval;
    const row = this.rows.value.find((other) => other.approval.refId === refId);
    if (!row || row.busy || row.outcome) return;
    this.#change(refId, { busy: action });
    let outcome: ContactsApplyAction | undefined;
    try {
      await this.#social.handleApproval(approval, action === 'approve');
      outcome = action;
    } finally {
      this.#change(refId, { busy: undefined, outcome });
      this.#sync();
    }
  }

  gone(refId: string): void {
    this.rows.value = this.rows.value.filter(({ approval }) => approval.refId !== refId);
  }

  #change(refId: string, change: Partial<NewFriendsRow>): void {
    this.rows.value = this.rows.value.map((row) =>
      row.approval.refId === refId ? { ...row, ...change } : row,
    );
  }

  #sync(): void {
    const { pending, loaded } = this.#social;
    const rows = this.rows.value;
    const waiting = new Map(pending.map((approval) => [approval.refId, approval]));
    const stay = rows.flatMap((row): NewFriendsRow | [] => {
      const approval = waiting.get(row.approval.refId);
      if (row.busy || row.outcome) return row;
      if (approval) return { ...row, approval, leaving: false };
      return this.animates ? { ...row, leaving: true } : [];
    });
    const shown = new Set(rows.map(({ approval }) => approval.refId));
    const holds = this.#begun && (this.#touched || rows.some(({ busy }) => busy));
    const come = holds ? [] : pending.filter(({ refId }) => !shown.has(refId));
    for (const approval of come) {
      // New ones come on top, those of a further page below the ones before them.
      const above = pending[pending.indexOf(approval) - 1]?.refId;
      const at = stay.findIndex((row) => row.approval.refId === above) + 1;
      stay.splice(at, 0, { approval, fresh: this.#begun, leaving: false });
    }
    this.rows.value = stay;
    this.#begun ||= loaded || this.rows.value.length > 0;
  }
}
