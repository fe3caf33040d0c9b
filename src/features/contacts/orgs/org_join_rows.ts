import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { nowMs } from '../../../core/time_stamp_util';
import type { OrgJoinRequestView } from '../../../protocol/organisation';
import type { ContactsApplyAction } from '../rows/contacts_apply_row';

interface Approvals {
  readonly changes: Listenable;
  isAdminOf(orgId: string): boolean;
  pendingOf(orgId: string): readonly OrgJoinRequestView[];
  handleRequest(request: OrgJoinRequestView, approve: boolean): Promise<void>;
}

export interface OrgJoinRow {
  readonly request: OrgJoinRequestView;
  /** What the member is answering. */
  readonly busy?: ContactsApplyAction;
  readonly leaving: boolean;
}

/** Milliseconds. Whoever taps sooner after the rows have closed up has aimed at another one. */
const aimTime = 300;

/** The requests to join an organisation, for those who administer it. An answered one leaves. */
export class OrgJoinRows {
  readonly rows = new ValueNotifier<readonly OrgJoinRow[]>([]);
  readonly #approvals: Approvals;
  readonly #orgId: string;
  readonly #stop: Unsubscribe;
  /** The server may still list them for a moment. */
  readonly #answered = new Set<string>();
  #closedUpAt = 0;

  constructor(approvals: Approvals, orgId: string) {
    this.#approvals = approvals;
    this.#orgId = orgId;
    this.#stop = approvals.changes.listen(() => this.#sync());
    this.#sync();
  }

  dispose(): void {
    this.#stop();
    this.rows.dispose();
  }

  /** True once it is done. Fails with the server's error, and the request can be answered again. */
  async answer({ request }: OrgJoinRow, action: ContactsApplyAction): Promise<boolean> {
    const row = this.rows.value.find((other) => other.request.id === request.id);
    const isMoving = this.rows.value.some(({ leaving }) => leaving);
    if (!row || row.busy || isMoving || nowMs() - this.#closedUpAt < aimTime) return false;
    this.#change(request.id, { busy: action });
    try {
      await this.#approvals.handleRequest(request, action === 'approve');
      this.#answered.add(request.id);
      this.#change(request.id, { busy: undefined, leaving: true });
    } catch (error) {
      this.#change(request.id, { busy: undefined });
      this.#sync();
      throw error;
    }
    return true;
  }

  gone(requestId: string): void {
    this.#closedUpAt = nowMs();
    this.rows.value = this.rows.value.filter(({ request }) => request.id !== requestId);
    this.#sync();
  }

  #change(requestId: string, change: Partial<OrgJoinRow>): void {
    this.rows.value = this.rows.value.map((row) =>
      row.request.id === requestId ? { ...row, ...change } : row,
    );
  }

  /** While one is being answered or leaves, the others keep their places, and new ones come above them. */
  #sync(): void {
    const rows = this.rows.value;
    const waiting = new Map(this.#waiting().map((request) => [request.id, request]));
    if (!rows.some(({ busy, leaving }) => busy || leaving)) {
      this.rows.value = [...waiting.values()].map((request) => ({ request, leaving: false }));
      return;
    }
    const stay = rows.flatMap((row): OrgJoinRow | [] => {
      const request = waiting.get(row.request.id);
      waiting.delete(row.request.id);
      if (row.busy || row.leaving) return row;
      return request ? { ...row, request } : [];
    });
    const come = [...waiting.values()].map((request) => ({ request, leaving: false }));
    this.rows.value = [...come.reverse(), ...stay];
  }

  #waiting(): readonly OrgJoinRequestView[] {
    if (!this.#approvals.isAdminOf(this.#orgId)) return [];
    return this.#approvals.pendingOf(this.#orgId).filter(({ id }) => !this.#answered.has(id));
  }
}
