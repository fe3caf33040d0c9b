import * as FailText from '../../core/fail_text';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { nowMs } from '../../core/time_stamp_util';
import type { ChatDecisionDismissResult, ChatDecisionView } from '../../protocol/decision';
import type { KeptDecisionDrafts } from './decision_drafts';
import { type DecisionCounts, type DecisionListClient, DecisionLists } from './decision_lists';
import {
  answerError,
  batchErrors,
  composeText,
  dismissError,
  type FailedAnswer,
} from './decision_texts';
import type { PendingDismissal } from './pending_dismissals';

export interface DecisionClient extends DecisionListClient {
  dismissDecision(decisionId: string): Promise<ChatDecisionDismissResult>;
}

interface DecisionAnswer {
  channelId: string;
  decisionId: string;
  text: string;
  /** The message that asked. */
  replyToId: string;
  askerName: string;
  ask: string;
  mentions?: readonly string[];
  batchId?: string;
  batchTotal?: number;
  /** Of the last try, when the text is still the same. */
  reuseClientMsgId?: string;
  onClientMsgId: (clientMsgId: string) => void;
}

interface AnswerOutcome {
  /** There was no connection. */
  readonly offline: boolean;
  /** The server took the answer. */
  readonly serverId?: string;
  readonly reason?: string;
  /** Resolves when an answer that seemed lost is taken after all. */
  readonly lateServerId?: Promise<string>;
}

interface DecisionStoreSetup {
  client: DecisionClient;
  channels: DecisionCounts;
  send: (answer: DecisionAnswer) => Promise<AnswerOutcome>;
  /** Where drafts outlive the page. */
  kept: KeptDecisionDrafts;
}

export interface DecisionBatchResult {
  /** In the order of the rows. */
  readonly failedIds: readonly string[];
  /** The failed row whose error speaks for the batch. */
  readonly focusId: string | undefined;
}

interface Batch {
  batchId: string;
  batchTotal: number;
}

const nothingFailed: DecisionBatchResult = { failedIds: [], focusId: undefined };
/** Answers that the server takes as one batch. */
const batchLimit = 100;

/** The decisions that wait for the member: lists, drafts, answers and dismissals. */
export class DecisionStore extends DecisionLists {
  readonly #client: DecisionClient;
  readonly #send: DecisionStoreSetup['send'];
  /** Channels with a batch on its way. */
  readonly #batchSending = new Set<string>();
  #batchSeq = 0;
  /** Rises at the end of a sign-in: an answer that was sent before settles nothing after. */
  #signIn = 0;

  constructor({ client, channels, send, kept }: DecisionStoreSetup) {
    super(client, channels, kept);
    this.#client = client;
    this.#send = send;
  }

  /** Sends the draft of one decision; true when the decision is answered. */
  async answer(answer: {
    channelId: string;
    decisionId: string;
    mentionAsker: boolean;
  }): Promise<boolean> {
    const { channelId, decisionId, mentionAsker } = answer;
    const decision = this.books.get(channelId)?.byId(decisionId);
    if (!decision || this.#batchSending.has(channelId)) return false;
    if (this.drafts.handlingOf(decisionId)?.sending || this.drafts.isFrozen(decisionId))
      return false;
    if (composeText(decision, this.drafts.draftOf(decisionId)) === '') return false;

    const signIn = this.#signIn;
    const sending = this.#sendAnswer(decision, { mentionAsker });
    this.bump(channelId);
    const outcome = await sending;
    if (signIn !== this.#signIn) return false;
    const result = this.#settleAnswer(decision, outcome);
    if (result === 'failed') {
      this.drafts.begin(decisionId).error = answerError({ decisionId, ...outcome });
    }
    this.topUp(channelId);
    this.bump(channelId);
    return result === 'answered';
  }

  /** Sends every draft of one session that is ready; `focusId` is the row in view. */
  async answerBatch(request: {
    channelId: string;
    bucket: string | undefined;
    mentionAsker: boolean;
    focusId: string | undefined;
  }): Promise<DecisionBatchResult> {
    const { channelId, bucket, mentionAsker, focusId: openId } = request;
    if (this.#batchSending.has(channelId)) return nothingFailed;
    if (this.rowsOf(channelId, bucket).some((row) => row.sending)) return nothingFailed;
    const decisions = this.readyRowsOf(channelId, bucket).map((row) => row.decision);
    if (decisions.length === 0) return nothingFailed;

    const signIn = this.#signIn;
    this.#batchSending.add(channelId);
    const sending: Promise<AnswerOutcome>[] = [];
    for (let at = 0; at < decisions.length; at += batchLimit) {
      const run = decisions.slice(at, at + batchLimit);
      const batch = run.length > 1 ? this.#newBatch(run.length) : undefined;
      for (const decision of run) sending.push(this.#sendAnswer(decision, { mentionAsker, batch }));
    }
    this.bump(channelId);
    const outcomes = await Promise.all(sending);
    if (signIn !== this.#signIn) return nothingFailed;

    this.#batchSending.delete(channelId);
    const failed: FailedAnswer[] = [];
    let sentCount = 0;
    for (const [i, outcome] of outcomes.entries()) {
      const decision = decisions[i] as ChatDecisionView;
      const result = this.#settleAnswer(decision, outcome);
      if (result === 'answered') sentCount += 1;
      if (result === 'failed') failed.push({ decisionId: decision.id, ...outcome });
    }
    const { errors, focusId } = batchErrors({ failed, sentCount, openId });
    for (const [decisionId, error] of errors) this.drafts.begin(decisionId).error = error;
    this.topUp(channelId);
    this.bump(channelId);
    return { failedIds: failed.map((answer) => answer.decisionId), focusId };
  }

  /** Takes the decision off the list; for some seconds that can be undone. */
  dismiss(dismissal: { channelId: string; decisionId: string; onCommit?: () => void }): void {
    const { channelId, decisionId, onCommit } = dismissal;
    const book = this.books.get(channelId);
    const decision = book?.byId(decisionId);
    if (!book || !decision || this.drafts.handlingOf(decisionId)?.sending) return;
    book.remove(decisionId);
    this.drafts.begin(decisionId).error = undefined;
    this.dismissals.add(decision, onCommit);
    this.counts.shiftOpenDecisions(channelId, -1);
    this.bump(channelId);
  }

  /** False when it is too late. */
  undoDismiss(decisionId: string): boolean {
    const decision = this.dismissals.undo(decisionId);
    if (!decision) return false;
    this.#restore(decision);
    this.bump(decision.channelId);
    return true;
  }

  /** Commits at once what could still be undone, in one channel or in all. */
  flushDismisses(channelId?: string): void {
    this.dismissals.flush(channelId);
  }

  override clearOnLogout(): void {
    this.#signIn += 1;
    this.#batchSending.clear();
    super.clearOnLogout();
  }

  protected override commitDismiss(dismissal: PendingDismissal): void {
    void this.#commit(dismissal);
  }

  async #commit(dismissal: PendingDismissal): Promise<void> {
    const { decision } = dismissal;
    const { id, channelId } = decision;
    try {
      const { openDecisions } = await this.#client.dismissDecision(id);
      if (!this.dismissals.end(dismissal)) return;
      this.counts.applyOpenDecisions(channelId, openDecisions);
      const book = this.books.get(channelId);
      if (book) book.openTotal = openDecisions;
      this.drafts.forget(id);
      this.topUp(channelId);
    } catch (error) {
      if (!this.dismissals.end(dismissal)) return;
      console.warn(`[decisions] 忽略提交失败 ${id}：${error}`);
      const answered = error instanceof KelvoApiError && error.status !== 0;
      const reason = FailText.wordsOf(error) ?? FailText.plainReason(error);
      this.drafts.begin(id).error = dismissError(answered ? reason : undefined);
      this.#restore(decision);
    }
    this.bump(channelId);
  }

  #restore(decision: ChatDecisionView): void {
    this.books.get(decision.channelId)?.put(decision);
    this.counts.shiftOpenDecisions(decision.channelId, 1);
  }

  /** Marks the decision as sending until `#settleAnswer`. */
  async #sendAnswer(
    decision: ChatDecisionView,
    { mentionAsker, batch }: { mentionAsker: boolean; batch?: Batch },
  ): Promise<AnswerOutcome> {
    const handling = this.drafts.begin(decision.id);
    const text = composeText(decision, handling.draft);
    handling.sending = true;
    handling.error = undefined;
    try {
      return await this.#send({
        channelId: decision.channelId,
        decisionId: decision.id,
        text,
        replyToId: decision.messageId,
        askerName: decision.askerName,
        ask: decision.ask,
        mentions: mentionAsker && decision.askerId ? [decision.askerId] : undefined,
        ...batch,
        reuseClientMsgId: handling.sent?.text === text ? handling.sent.clientMsgId : undefined,
        onClientMsgId: (clientMsgId) => this.drafts.noteSent(decision.id, { clientMsgId, text }),
      });
    } catch (error) {
      console.warn(`[decisions] 答复发送出错 ${decision.id}：${error}`);
      return { offline: false };
    }
  }

  /** Answered, here or elsewhere; closed otherwise; or still open because sending failed. */
  #settleAnswer(
    decision: ChatDecisionView,
    { serverId, lateServerId }: AnswerOutcome,
  ): 'answered' | 'closed' | 'failed' {
    const { id, channelId } = decision;
    const handling = this.drafts.begin(id);
    const closedAs = handling.lateClosed;
    handling.sending = false;
    handling.lateClosed = undefined;
    if (serverId === undefined && closedAs === undefined) {
      const clientMsgId = handling.sent?.clientMsgId;
      void lateServerId?.then(() => this.#settleLate(decision, clientMsgId));
      return 'failed';
    }
    this.books.get(channelId)?.remove(id);
    if (serverId === undefined && closedAs !== undefined && closedAs !== 'answered') {
      this.drafts.settle(decision, closedAs);
      return 'closed';
    }
    if (closedAs === undefined) this.answeredByMe.add(id);
    this.drafts.forget(id);
    return 'answered';
  }

  /** An answer that had failed was taken after all, unless the member has sent another since. */
  #settleLate(decision: ChatDecisionView, clientMsgId: string | undefined): void {
    const { id, channelId } = decision;
    const handling = this.drafts.handlingOf(id);
    if (!handling || handling.sent?.clientMsgId !== clientMsgId || handling.sending) return;
    const wasDismissed = this.dismissals.drop(id);
    const wasListed = this.books.get(channelId)?.remove(id);
    if (wasDismissed || wasListed) this.answeredByMe.add(id);
    // What the member has chosen or written since is not in that answer.
    if (composeText(decision, handling.draft) === handling.sent?.text) this.drafts.forget(id);
    else this.drafts.settle(decision, 'answered');
    this.bump(channelId);
  }

  #newBatch(batchTotal: number): Batch {
    const random = Math.floor(Math.random() * 2 ** 24);
    const suffix = random.toString(36).padStart(5, '0');
    const batchId = `b-${nowMs()}-${this.#batchSeq}-${suffix}`;
    this.#batchSeq += 1;
    return { batchId, batchTotal };
  }
}
