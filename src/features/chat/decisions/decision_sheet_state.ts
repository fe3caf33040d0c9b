import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { nowMs } from '../../../core/time_stamp_util';
import type { DecisionLoad } from '../../../data/channels/decision_book';
import type { DecisionRowState } from '../../../data/channels/decision_lists';
import type { DecisionDraft } from '../../../data/channels/decision_texts';
import { plainScope } from '../../../data/messages/timeline';
import type { DecisionSheetRequest } from './chat_decisions';

export interface DecisionSheetItem {
  readonly row: DecisionRowState;
  readonly draft: DecisionDraft;
  /** It came while the list was in view. */
  readonly isNew: boolean;
  /** It has left the list and is only still on screen; what left together has the same number. */
  readonly leaving?: number;
}

export interface DecisionSheetView {
  readonly items: readonly DecisionSheetItem[];
  /** Rises when other decisions take the place of all that were shown. */
  readonly listId: number;
  readonly expandedId: string | undefined;
  readonly load: DecisionLoad;
  readonly loadError: string | undefined;
  /** All answers are on their way together. */
  readonly batchSending: boolean;
  /** What waits in other sessions: so many, in how many of them as far as known, and where to go next. */
  readonly elsewhere: { readonly count: number; readonly sessions: number; readonly next?: string };
  /** The last decision of all has just left. */
  readonly allDone: boolean;
}

const tickTime = 30_000;
const idOf = (row: DecisionRowState) => row.decision.id;

/** The sheet in which the member decides: which row is unfolded, what is written there, and what is on its way. */
export class DecisionSheetState {
  readonly view: ValueNotifier<DecisionSheetView>;
  /** What is written about the unfolded decision. */
  readonly text = new ValueNotifier('');
  /** Whether there is an answer to it that could be sent now. */
  readonly canSend = new ValueNotifier(false);
  /** How many answers would be sent together; 0 where that makes no sense. */
  readonly batchCount = new ValueNotifier(0);
  readonly now = new ValueNotifier(nowMs());
  readonly #request: DecisionSheetRequest;
  readonly #subscriptions: readonly Unsubscribe[];
  readonly #tick: ReturnType<typeof setInterval>;
  /** The rows that were there before the list came into view. */
  #known = new Set<string>();
  /** How often rows have left. */
  #rounds = 0;
  #batch = 0;
  /** The session whose decisions are listed. */
  #bucket: string | undefined;
  /** The member answers the unfolded decision. */
  #answers = false;
  #disposed = false;

  constructor(request: DecisionSheetRequest) {
    const { store, channelId, bucket, openCount, focusId } = request;
    this.#request = request;
    this.#bucket = bucket.value;
    void store.ensureLoaded(channelId);
    this.view = new ValueNotifier(this.#begin(0, focusId));
    this.#loadDraft();
    this.#subscriptions = [
      store.revisionOf(channelId).listen(() => this.#reconcile()),
      openCount.listen(() => this.#reconcile()),
      bucket.listen(() => {
        // What they go on to write is not for another question; the row below the list leads to the others.
        if (!this.#answers) this.#followSession();
      }),
    ];
    this.#tick = setInterval(() => {
      this.now.value = nowMs();
    }, tickTime);
  }

  get expanded(): DecisionSheetItem | undefined {
    const { items, expandedId } = this.view.value;
    return items.find(({ row, leaving }) => !leaving && idOf(row) === expandedId);
  }

  expand(decisionId: string): void {
    const { expandedId, batchSending } = this.view.value;
    if (decisionId === expandedId || batchSending) return;
    const { store, channelId } = this.#request;
    this.#unfold(decisionId);
    // Whoever goes on has seen that it is closed.
    if (expandedId) store.drafts.acknowledge(channelId, expandedId);
  }

  write(text: string): void {
    const { store, channelId } = this.#request;
    const { expandedId: decisionId } = this.view.value;
    if (!decisionId) return;
    this.#answers = true;
    this.text.value = text;
    store.drafts.setText({ channelId, decisionId, text });
    this.#countReady();
  }

  /** Picks an option of the unfolded decision; the same one again takes it back. */
  pick(choice: number): void {
    const { store, channelId } = this.#request;
    const { expandedId: decisionId } = this.view.value;
    if (!decisionId) return;
    this.#answers = true;
    store.drafts.pick({ channelId, decisionId, choice });
  }

  /** Whether the answer went out. */
  async send(): Promise<boolean> {
    const { store, channelId, mentionAsker } = this.#request;
    const { expandedId: decisionId } = this.view.value;
    if (!decisionId || !this.canSend.value) return false;
    return store.answer({ channelId, decisionId, mentionAsker });
  }

  async sendAll(): Promise<void> {
    const { store, channelId, mentionAsker } = this.#request;
    const { expandedId } = this.view.value;
    if (this.#batch > 0 || isSendingOne(this.view.value)) return;
    this.#batch = store.readyRowsOf(channelId, this.#bucket).length;
    if (this.#batch === 0) return;
    const batch = { channelId, bucket: this.#bucket, mentionAsker, focusId: expandedId };
    const { focusId } = await store.answerBatch(batch);
    this.#batch = 0;
    if (this.#disposed) return;
    this.#reconcile();
    if (this.view.value.items.some(({ row }) => idOf(row) === focusId)) this.#unfold(focusId);
  }

  /** `onCommit` is called when it can't be undone any more. */
  dismiss(decisionId: string, onCommit: () => void): void {
    const { store, channelId } = this.#request;
    store.dismiss({ channelId, decisionId, onCommit });
  }

  undoDismiss(decisionId: string): void {
    this.#request.store.undoDismiss(decisionId);
  }

  acknowledge(decisionId: string): void {
    this.#request.store.drafts.acknowledge(this.#request.channelId, decisionId);
  }

  retryLoad(): void {
    void this.#request.store.fetch(this.#request.channelId);
  }

  goElsewhere(): void {
    const { bucket, chooseBucket } = this.#request;
    const { next } = this.view.value.elsewhere;
    if (next === undefined) return;
    this.#answers = false;
    if (next === (bucket.value ?? plainScope)) this.#followSession();
    else chooseBucket(next);
  }

  /** The row has faded out. Those that left with it go too, so that the others close up once. */
  gone({ leaving }: DecisionSheetItem): void {
    const { items } = this.view.value;
    const kept = items.filter((item) => item.leaving === undefined || item.leaving !== leaving);
    if (kept.length < items.length) this.view.value = { ...this.view.value, items: kept };
  }

  dispose(): void {
    this.#disposed = true;
    clearInterval(this.#tick);
    for (const end of this.#subscriptions) end();
  }

  /** Lists what waits in the session that the conversation shows. */
  #followSession(): void {
    this.#bucket = this.#request.bucket.value;
    this.view.value = this.#begin(this.view.value.listId + 1);
    this.#loadDraft();
  }

  /** A list that nobody has seen yet. */
  #begin(listId: number, focusId?: string): DecisionSheetView {
    const rows = this.#rows();
    this.#known = new Set(rows.map(idOf));
    const expandedId = rows.some((row) => idOf(row) === focusId) ? focusId : rows[0]?.decision.id;
    return {
      ...this.#facts(rows),
      items: rows.map(this.#itemOf),
      listId,
      expandedId,
      allDone: false,
    };
  }

  #reconcile(): void {
    const { view } = this;
    const rows = this.#rows();
    const wasLoading = view.value.load === 'idle' || view.value.load === 'loading';
    const facts = this.#facts(rows);
    if (wasLoading && facts.load === 'loaded' && rows.length > 0 && view.value.items.length === 0) {
      view.value = this.#begin(view.value.listId + 1, this.#request.focusId);
      this.#loadDraft();
      return;
    }
    const items = this.#withLeaving(rows);
    const expandedId = heirOf(view.value, rows);
    const hasMoved = expandedId !== view.value.expandedId;
    const allDone = rows.length === 0 && this.#rounds > 0 && this.#countOthers(rows) === 0;
    view.value = { ...view.value, ...facts, items, expandedId, allDone };
    if (hasMoved) this.#loadDraft();
    else this.#countReady();
  }

  /** The rows, and between them those that are on their way out. */
  #withLeaving(rows: readonly DecisionRowState[]): DecisionSheetItem[] {
    const before = this.view.value.items;
    const ids = new Set(rows.map(idOf));
    const items = rows.map(this.#itemOf);
    const round = this.#rounds + 1;
    for (const [index, item] of before.entries()) {
      if (ids.has(idOf(item.row))) continue;
      if (item.leaving === undefined) {
        this.#rounds = round;
        this.#known.delete(idOf(item.row));
      }
      const above = before[index - 1];
      const place = above ? items.findIndex(({ row }) => idOf(row) === idOf(above.row)) + 1 : 0;
      items.splice(place, 0, { ...item, leaving: item.leaving ?? round });
    }
    return items;
  }

  #rows(): readonly DecisionRowState[] {
    const { store, channelId } = this.#request;
    return store.rowsOf(channelId, this.#bucket);
  }

  readonly #itemOf = (row: DecisionRowState): DecisionSheetItem => ({
    row,
    draft: this.#request.store.drafts.draftOf(idOf(row)),
    isNew: !this.#known.has(idOf(row)),
  });

  #facts(rows: readonly DecisionRowState[]) {
    const { store, channelId } = this.#request;
    const others = store.otherBucketsOf(channelId, this.#bucket);
    const listed = others.reduce((sum, { count }) => sum + count, 0);
    return {
      load: store.loadOf(channelId),
      loadError: store.loadErrorOf(channelId),
      batchSending: this.#batch > 0,
      elsewhere: {
        count: store.isCutShort(channelId) ? listed : this.#countOthers(rows),
        sessions: others.length,
        next: others[0] && (others[0].bucket ?? plainScope),
      },
    };
  }

  /** How many wait besides these. */
  #countOthers(rows: readonly DecisionRowState[]): number {
    return Math.max(0, this.#request.openCount.value - rows.filter(isOpen).length);
  }

  #unfold(expandedId: string | undefined): void {
    // What was written about the other one shows on its folded row.
    const items = this.view.value.items.map((item) =>
      item.leaving ? item : this.#itemOf(item.row),
    );
    this.view.value = { ...this.view.value, items, expandedId };
    this.#loadDraft();
  }

  #loadDraft(): void {
    this.#answers = false;
    this.text.value = this.expanded?.draft.text ?? '';
    this.#countReady();
  }

  #countReady(): void {
    const { store, channelId } = this.#request;
    const { expanded } = this;
    const ready = store.readyRowsOf(channelId, this.#bucket);
    const isReady = ready.some((row) => idOf(row) === expanded?.row.decision.id);
    this.canSend.value = isReady && this.#batch === 0;
    // The unfolded one alone has a button of its own.
    const count = ready.length === 1 && isReady ? 0 : ready.length;
    const isListed = this.view.value.load === 'loaded';
    this.batchCount.value = isListed ? this.#batch || count : 0;
  }
}

export function isOpen({ frozenState, closing }: DecisionRowState): boolean {
  return frozenState === undefined && !closing;
}

/** An answer is on its way alone. */
export function isSendingOne({ items, batchSending }: DecisionSheetView): boolean {
  return !batchSending && items.some(({ row, leaving }) => !leaving && row.sending);
}

/** The row to unfold when the unfolded one is gone: the next one that is left, else the one before it. */
function heirOf(
  { items, expandedId }: DecisionSheetView,
  rows: readonly DecisionRowState[],
): string | undefined {
  const left = new Set(rows.map(idOf));
  if (expandedId !== undefined && left.has(expandedId)) return expandedId;
  const ids = items.map(({ row }) => idOf(row));
  const place = ids.indexOf(expandedId ?? '');
  const after = ids.slice(place + 1).find((id) => left.has(id));
  const before = ids.slice(0, Math.max(place, 0)).findLast((id) => left.has(id));
  return after ?? before ?? rows[0]?.decision.id;
}
