import { KelvoApiError } from '../../core/kelvo_api_error';
import { type ValueListenable, ValueNotifier } from '../../core/notifier';
import {
  type ChatDecisionList,
  type ChatDecisionView,
  compareDecisions,
  isOpenDecision,
} from '../../protocol/decision';
import type { ClientDecisionUpdateEnvelope } from '../../protocol/server_envelopes';
import { DecisionBook, type DecisionLoad } from './decision_book';
import { DecisionDrafts, type KeptDecisionDrafts } from './decision_drafts';
import { composeText, listFailure } from './decision_texts';
import { type PendingDismissal, PendingDismissals } from './pending_dismissals';

export interface DecisionListClient {
  listDecisions(channelId: string): Promise<ChatDecisionList>;
}

/** The counts on the conversation list, which follow the decisions. */
export interface DecisionCounts {
  holdCountOf?: (channelId: string) => number;
  openDecisionsOf(channelId: string): number;
  applyOpenDecisions(channelId: string, count: number): void;
  shiftOpenDecisions(channelId: string, delta: number): void;
}

/** One row of the sheet in which the member answers. */
export interface DecisionRowState {
  readonly decision: ChatDecisionView;
  readonly sending: boolean;
  readonly error?: string;
  readonly errorShort?: string;
  readonly retryable: boolean;
  readonly offline: boolean;
  /** How the decision was closed elsewhere while the member had a draft. */
  readonly frozenState?: string;
  /** It was closed while its answer was on its way. */
  readonly closing: boolean;
}

/** What the server lists at most: a longer list does not grow by reading it again. */
const listLimit = 100;

/**
 * The decisions that agents ask of the member, by channel, with what the member is doing about
 * them.
 */
export abstract class DecisionLists {
  readonly drafts: DecisionDrafts;
  protected readonly books = new Map<string, DecisionBook>();
  /** Their end is no news to the member. */
  protected readonly answeredByMe = new Set<string>();
  protected readonly dismissals = new PendingDismissals((dismissal) =>
    this.commitDismiss(dismissal),
  );
  protected readonly counts: DecisionCounts;
  readonly #client: DecisionListClient;
  readonly #revisions = new Map<string, ValueNotifier<number>>();

  constructor(client: DecisionListClient, counts: DecisionCounts, kept: KeptDecisionDrafts) {
    this.drafts = new DecisionDrafts(kept, (channelId) => this.bump(channelId));
    this.#client = client;
    this.counts = counts;
    counts.holdCountOf = (channelId) => this.dismissals.countIn(channelId);
  }

  protected abstract commitDismiss(dismissal: PendingDismissal): void;

  // What the chat and the sheet read

  /** Rises with every change of the channel's decisions, drafts' texts excepted. */
  revisionOf(channelId: string): ValueListenable<number> {
    const revision = this.#revisions.get(channelId) ?? new ValueNotifier(0);
    this.#revisions.set(channelId, revision);
    return revision;
  }

  loadOf(channelId: string): DecisionLoad {
    return this.books.get(channelId)?.load ?? 'idle';
  }

  loadErrorOf(channelId: string): string | undefined {
    return this.books.get(channelId)?.error;
  }

  /** More wait than are listed, and nobody knows in which sessions. */
  isCutShort(channelId: string): boolean {
    return this.books.get(channelId)?.hasMore ?? false;
  }

  /** The list may be out of date, and reading it has not been tried yet. */
  needsRefresh(channelId: string): boolean {
    const book = this.books.get(channelId);
    return !!book && book.stale && !book.fetching && !book.staleFailed;
  }

  /** How many open decisions each message has raised. */
  countsByMessage(channelId: string): ReadonlyMap<string, number> {
    const counts = new Map<string, number>();
    for (const { messageId } of this.#rowsIn(channelId)) {
      counts.set(messageId, (counts.get(messageId) ?? 0) + 1);
    }
    return counts;
  }

  countForMessage(channelId: string, messageId: string): number {
    return this.#rowsIn(channelId).filter((row) => row.messageId === messageId).length;
  }

  /** The open and the frozen decisions of one session; without a bucket, of the plain chat. */
  rowsOf(channelId: string, bucket: string | undefined): readonly DecisionRowState[] {
    const book = this.books.get(channelId);
    if (!book) return [];
    const frozen = this.drafts.frozenIn(channelId).filter((decision) => !book.byId(decision.id));
    return [...book.rows, ...frozen]
      .filter((decision) => decision.projectKey === bucket)
      .sort(compareDecisions)
      .map((decision) => this.#rowState(decision));
  }

  /** The rows whose answer could be sent now. */
  readyRowsOf(channelId: string, bucket: string | undefined): readonly DecisionRowState[] {
    return this.rowsOf(channelId, bucket).filter(
      ({ decision, sending, frozenState }) =>
        isOpenDecision(decision) &&
        !sending &&
        frozenState === undefined &&
        composeText(decision, this.drafts.draftOf(decision.id)) !== '',
    );
  }

  /** Where else decisions wait, those waiting longest first. */
  otherBucketsOf(
    channelId: string,
    bucket: string | undefined,
  ): readonly { bucket: string | undefined; count: number; earliest: number }[] {
    const others = new Map<string | undefined, { count: number; earliest: number }>();
    for (const { projectKey, createdAt } of this.#rowsIn(channelId)) {
      if (projectKey === bucket) continue;
      const other = others.get(projectKey) ?? { count: 0, earliest: createdAt };
      others.set(projectKey, {
        count: other.count + 1,
        earliest: Math.min(other.earliest, createdAt),
      });
    }
    return [...others]
      .map(([key, other]) => ({ bucket: key, ...other }))
      .sort((a, b) => a.earliest - b.earliest);
  }

  // Reading the lists

  /** Reads the channel's list when there may be something new to show. */
  async ensureLoaded(channelId: string): Promise<void> {
    const book = this.books.get(channelId);
    if (book && (book.stale ? book.fetching : book.load !== 'idle')) return;
    if (this.#isWanted(channelId)) {
      await this.fetch(channelId);
    } else if (book?.stale) {
      this.books.delete(channelId);
      this.bump(channelId);
    }
  }

  /** Reads the channel's list; how that went is in `loadOf`. */
  async fetch(channelId: string): Promise<void> {
    const book = this.books.get(channelId) ?? new DecisionBook();
    this.books.set(channelId, book);
    const counts = book.beginFetch();
    const isCurrent = () => counts() && this.books.get(channelId) === book;
    if (book.load !== 'loaded') book.load = 'loading';
    this.bump(channelId);
    try {
      const [list] = await Promise.all([this.#client.listDecisions(channelId), this.drafts.loaded]);
      if (!isCurrent()) return;
      this.#merge(channelId, book, list);
      this.counts.applyOpenDecisions(channelId, book.openTotal);
    } catch (error) {
      if (!isCurrent()) return;
      console.warn(`[decisions] 取清单失败 channelId=${channelId}：${error}`);
      noteFailure(book, error);
    }
    this.bump(channelId);
  }

  /** Whatever happened while the link was down is not known here. */
  onReconnected(openChannelId?: string): void {
    for (const [channelId, book] of this.books) {
      book.stale = true;
      book.staleFailed = false;
      if (book.fetching) book.dropFetch();
      this.bump(channelId);
    }
    if (openChannelId) void this.ensureLoaded(openChannelId);
  }

  applyUpdate({ decision, openDecisions }: ClientDecisionUpdateEnvelope): void {
    const { id, channelId } = decision;
    if (!id || !channelId) {
      console.warn('[decisions] 丢弃脏帧 decision.update（id / channelId 缺失）');
      return;
    }
    const isOpen = isOpenDecision(decision);
    if (!isOpen) this.dismissals.drop(id);
    const book = this.books.get(channelId);
    if (book) {
      book.openTotal = openDecisions;
      if (!isOpen) {
        this.#closeLocal(book, decision);
      } else if (!this.dismissals.has(id)) {
        this.drafts.thaw(id);
        book.put(decision);
      }
    } else if (!isOpen) {
      this.drafts.forget(id);
    }
    this.counts.applyOpenDecisions(channelId, openDecisions);
    this.topUp(channelId);
    this.bump(channelId);
  }

  /** Empties everything; waiting dismissals are not committed. */
  clearOnLogout(): void {
    this.dismissals.clear();
    this.books.clear();
    this.drafts.clear();
    this.answeredByMe.clear();
    for (const channelId of this.#revisions.keys()) this.bump(channelId);
  }

  /** Reads on when rows have gone from a list that the server cut short. */
  protected topUp(channelId: string): void {
    const book = this.books.get(channelId);
    if (!book?.hasMore || book.fetching || book.load !== 'loaded') return;
    const known = book.rows.length + this.dismissals.countIn(channelId);
    if (known < book.openTotal && book.rows.length < listLimit) void this.fetch(channelId);
  }

  protected bump(channelId: string): void {
    const revision = this.#revisions.get(channelId);
    if (revision) revision.value += 1;
  }

  #merge(channelId: string, book: DecisionBook, { decisions, openTotal }: ChatDecisionList): void {
    const isComplete = decisions.length >= openTotal;
    const listed = decisions.filter(
      (decision) => isOpenDecision(decision) && !this.dismissals.has(decision.id),
    );
    const open = book.upToDate(listed);
    for (const old of book.rows) {
      if (open.has(old.id) || this.dismissals.has(old.id)) continue;
      const handling = this.drafts.handlingOf(old.id);
      if (handling?.sending) {
        // How sending ends decides what becomes of the row.
        open.set(old.id, old);
        if (isComplete) handling.lateClosed ??= 'gone';
      } else if (isComplete) {
        this.drafts.settle(old, 'gone');
      }
    }
    for (const id of open.keys()) this.drafts.thaw(id);
    if (isComplete) {
      this.drafts.forgetUnless(channelId, (id) => open.has(id) || this.dismissals.has(id));
    }
    book.replace(open.values(), openTotal);
    book.hasMore = !isComplete;
    book.load = 'loaded';
    book.error = undefined;
    book.stale = false;
    book.endFetch();
  }

  #closeLocal(book: DecisionBook, decision: ChatDecisionView): void {
    const handling = this.drafts.handlingOf(decision.id);
    if (handling?.sending) {
      handling.lateClosed = decision.state;
      return;
    }
    const wasListed = book.remove(decision.id);
    if (this.answeredByMe.delete(decision.id)) return;
    if (wasListed) this.drafts.settle(decision, decision.state);
    else if (!this.drafts.isFrozen(decision.id)) this.drafts.forget(decision.id);
  }

  #isWanted(channelId: string): boolean {
    return (
      this.counts.openDecisionsOf(channelId) > 0 ||
      this.dismissals.countIn(channelId) > 0 ||
      this.drafts.isBegunIn(channelId) ||
      this.drafts.frozenIn(channelId).length > 0
    );
  }

  #rowsIn(channelId: string): readonly ChatDecisionView[] {
    return this.books.get(channelId)?.rows ?? [];
  }

  #rowState(decision: ChatDecisionView): DecisionRowState {
    const { sending, error, frozen, lateClosed } = this.drafts.handlingOf(decision.id) ?? {};
    return {
      decision,
      sending: sending ?? false,
      error: error?.text,
      errorShort: error?.shortText,
      retryable: error?.retryable ?? false,
      offline: error?.offline ?? false,
      frozenState: frozen?.state,
      closing: lateClosed !== undefined,
    };
  }
}

/** A list that was there before stays, and shows no error. */
function noteFailure(book: DecisionBook, error: unknown): void {
  book.endFetch();
  book.staleFailed = book.stale;
  const known = error instanceof KelvoApiError ? error : undefined;
  if (known?.status === 404) {
    book.load = 'unsupported';
    book.replace([], 0);
    book.error = undefined;
  } else if (book.load !== 'loaded') {
    book.load = 'failed';
    book.error = known && known.status !== 0 ? known.error : listFailure;
  }
}
