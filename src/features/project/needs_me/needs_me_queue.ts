import { KelvoApiError } from '../../../core/kelvo_api_error';
import { type Emitter, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { soonOrNever } from '../../../data/answer_once';
import type { OwnReads } from '../../../data/link/steady_reads';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type {
  ProjectTaskInputRoute,
  ProjectTaskInputView,
} from '../../../protocol/project_task_input';
import type { ProjectAnswerDraft } from './answer_draft';
import * as NeedsMeText from './needs_me_text';

const sentShows = 1600;

/** A question that waits for the member. */
export interface ProjectNeedsMeAsk {
  readonly task: ProjectTaskView;
  /** The member answers in place of the one who was asked. */
  readonly takeOver: boolean;
  /** Who was asked, else who coordinates the task's mission. */
  readonly coordinatorId: string | undefined;
}

/** What the member has begun to answer to the questions of a task. It outlives the page. */
export interface ProjectTaskAnswer {
  readonly draft: ProjectAnswerDraft;
  /** From now on it is for the question of this task: what was written for another one leaves it. */
  follow(task: ProjectTaskView): void;
  /** The words of each note that goes out from the task's page. */
  readonly notesTaken: Pick<Emitter<string>, 'listen'>;
}

interface Answer {
  readonly optionIndex?: number;
  readonly text?: string;
}

export interface ProjectNeedsMeIo {
  reply(taskId: string, answer: Answer): Promise<unknown>;
  /** Whether it was this answer that settled the question. */
  hasArrived(task: ProjectTaskView, answer: Answer): Promise<boolean>;
  input(taskId: string, signal: AbortSignal): Promise<ProjectTaskInputView>;
  answerOf(taskId: string): ProjectTaskAnswer;
  readonly reads: Pick<OwnReads, 'readFor'>;
}

/** What is known of the board that the questions come from. */
interface AsksOrigin {
  /** It has told of questions at all. */
  readonly loaded: boolean;
  /** Tasks that came with a further page, which the member asked for. */
  readonly pagedIds: ReadonlySet<string>;
}

/** How a question is shown. */
export interface ProjectNeedsMeItem {
  readonly ask: ProjectNeedsMeAsk;
  readonly draft: ProjectAnswerDraft;
  readonly question: string;
  readonly route: ProjectTaskInputRoute | undefined;
  /** Since when the member is waited for. */
  readonly since: number;
  readonly isOpen: boolean;
  /** It came while the member looked on. */
  readonly isBorn: boolean;
  readonly isLeaving: boolean;
  /** Somebody else settled it while the member answered. */
  readonly isSettled: boolean;
  /** What the member answered. */
  readonly sent: readonly string[] | undefined;
}

interface Entry {
  ask: ProjectNeedsMeAsk;
  readonly answer: ProjectTaskAnswer;
  /** What the member had written when somebody else settled the question. */
  unsent?: ProjectAnswerDraft;
  /** Stops waiting for that to go out as a note. */
  stopWaiting?: Unsubscribe;
  readonly isBorn: boolean;
  /** `sent` shows the answer for a moment; `settled` waits for `acknowledge`, and `leaving` for `gone`. */
  phase: 'live' | 'sent' | 'settled' | 'leaving';
  /** The answer is on its way from here. */
  isSending?: boolean;
  /** What was sent last, and not confirmed. */
  unconfirmed?: Answer;
  /** The full question, loaded when it was opened. */
  input?: ProjectTaskInputView;
  sent?: readonly string[];
  /** The answer has been shown for long enough. */
  isSeen?: boolean;
  /** It keeps its look while it leaves. */
  leftOpen?: boolean;
}

/**
 * The questions to the member, the oldest first, with what they have answered so far. One at a time is open. An answered
 * one shows its answer for a moment; one that was settled elsewhere leaves at once, unless the member was answering it:
 * then it stays with what they wrote until they have seen that.
 */
export class NeedsMeQueue {
  readonly items = new ValueNotifier<readonly ProjectNeedsMeItem[]>([], sameValue);
  readonly #io: ProjectNeedsMeIo;
  readonly #now: () => number;
  readonly #entries = new Map<string, Entry>();
  /** The questions that were answered here, until the board knows. */
  readonly #answered = new Map<string, string>();
  #asks: readonly ProjectNeedsMeAsk[] = [];
  #origin: AsksOrigin = { loaded: false, pagedIds: new Set() };
  #isFirst = true;
  #openId: string | undefined;
  #loading: { readonly taskId: string; readonly request: AbortController } | undefined;

  constructor(io: ProjectNeedsMeIo, now: () => number) {
    this.#io = io;
    this.#now = now;
  }

  /** Shows these questions from now on. */
  sync(asks: readonly ProjectNeedsMeAsk[], origin: AsksOrigin): void {
    this.#asks = asks;
    this.#origin = origin;
    this.#update();
  }

  open(taskId: string): void {
    const last = this.#openId === undefined ? undefined : this.#entries.get(this.#openId);
    // Whoever goes on has seen that it is settled.
    if (last?.phase === 'settled' && this.#openId !== taskId) this.#leave(last);
    this.#openId = taskId;
    this.#update();
  }

  /** The member has seen that the question is settled. */
  acknowledge(taskId: string): void {
    const entry = this.#entries.get(taskId);
    if (entry?.phase !== 'settled') return;
    this.#leave(entry);
    this.#update();
  }

  /** Fails when the answer did not go out. */
  async send(taskId: string): Promise<void> {
    const entry = this.#entries.get(taskId);
    const answer = entry?.answer.draft.answerTo(entry.ask.task);
    if (!answer || entry?.phase !== 'live' || entry.answer.draft.sending.value) return;
    let failure: unknown;
    const isOut = await this.#deliver(entry, answer, () =>
      this.#io.reply(taskId, answer).then(
        () => true,
        (error) => {
          failure = error;
          // The board may learn of it only later.
          return this.#hasArrived(entry, answer);
        },
      ),
    );
    if (isOut) return;
    if (this.#isAsked(entry)) entry.unconfirmed = answer;
    throw failure;
  }

  /** A question that was leaving is off the screen. */
  gone(taskId: string): void {
    if (this.#entries.get(taskId)?.phase !== 'leaving') return;
    this.#entries.delete(taskId);
    // Its task may have asked something new meanwhile.
    this.#update();
  }

  /** Nobody looks any more. */
  rest(): void {
    this.#stopLoading();
    for (const [taskId, { isSeen }] of this.#entries) if (isSeen) this.#entries.delete(taskId);
  }

  #stopLoading(): void {
    this.#loading?.request.abort();
    this.#loading = undefined;
  }

  /** Holds the question until it is known whether the answer is out. */
  async #deliver(entry: Entry, answer: Answer, run: () => Promise<boolean>): Promise<boolean> {
    const { ask } = entry;
    const { draft } = entry.answer;
    entry.unconfirmed = undefined;
    entry.isSending = true;
    draft.sending.value = true;
    const isOut = await run();
    if (isOut) draft.clear();
    draft.sending.value = false;
    entry.isSending = false;
    if (isOut) this.#showSent(entry, answer, ask.task);
    this.#update();
    return isOut;
  }

  #isAsked({ ask }: Entry): boolean {
    const signature = signatureOf(ask.task);
    return this.#asks.some(
      ({ task }) => task.taskId === ask.task.taskId && signatureOf(task) === signature,
    );
  }

  /** A question has gone whose answer may have arrived without being confirmed: then nobody else was faster. */
  #confirmLater(entry: Entry): boolean {
    const { unconfirmed, ask, answer } = entry;
    if (!unconfirmed || !sameValue(unconfirmed, answer.draft.answerTo(ask.task))) return false;
    void this.#deliver(entry, unconfirmed, () => this.#hasArrived(entry, unconfirmed));
    return true;
  }

  /**
   * While the question stands the member can send again, and an answer of which nothing is heard has not arrived. After
   * that it is tried until it is known.
   */
  async #hasArrived(entry: Entry, answer: Answer): Promise<boolean> {
    const { task } = entry.ask;
    const isThere = await soonOrNever(this.#io.hasArrived(task, answer));
    if (isThere !== undefined || this.#isAsked(entry)) return isThere ?? false;
    return new Promise((resolve) => {
      const read = async () => {
        try {
          resolve(await this.#io.hasArrived(task, answer));
        } catch (error) {
          if (error instanceof KelvoApiError && error.isFinal) resolve(false);
          throw error;
        }
      };
      void this.#io.reads.readFor(entry, read);
    });
  }

  #showSent(entry: Entry, answer: Answer, { taskId, inputOptions }: ProjectTaskView): void {
    this.#answered.set(taskId, signatureOf(entry.ask.task));
    entry.sent = NeedsMeText.sentLines(this.#now(), answer, inputOptions);
    entry.phase = 'sent';
    setTimeout(() => {
      entry.isSeen = true;
      this.#update();
    }, sentShows);
  }

  /** Answered cards fold up, though not above one that the member has opened since: it would move from under their eyes. */
  #leaveSeen(): void {
    const entries = this.#sorted();
    const open = entries.find(({ ask }) => ask.task.taskId === this.#openId);
    const isRead = open && open.phase !== 'leaving' && !open.isSeen;
    for (const entry of isRead ? entries.slice(entries.indexOf(open)) : entries) {
      if (entry.phase === 'sent' && entry.isSeen) this.#leave(entry);
    }
  }

  #leave(entry: Entry): void {
    entry.stopWaiting?.();
    entry.phase = 'leaving';
    entry.leftOpen = entry.sent !== undefined || this.#openId === entry.ask.task.taskId;
  }

  #settle(entry: Entry, unsent: ProjectAnswerDraft): void {
    entry.phase = 'settled';
    entry.unsent = unsent;
    const words = unsent.text.value.trim();
    entry.stopWaiting = entry.answer.notesTaken.listen((note) => {
      // They have reached the agent after all.
      if (words && note.includes(words)) this.acknowledge(entry.ask.task.taskId);
    });
  }

  #update(): void {
    const asks = this.#unanswered();
    const ids = new Set(asks.map(({ task }) => task.taskId));
    for (const [taskId, entry] of this.#entries) {
      // An answer on its way decides itself what becomes of its question.
      if (entry.phase !== 'live' || ids.has(taskId) || entry.isSending) continue;
      const { draft } = entry.answer;
      if (this.#isFirst) this.#entries.delete(taskId);
      else if (this.#confirmLater(entry)) continue;
      // What is on its way goes out from the task's own page.
      else if (draft.isBegun && !draft.sending.value) this.#settle(entry, draft.copy());
      else this.#leave(entry);
    }
    this.#leaveSeen();
    const arrivals = asks.filter((ask) => this.#take(ask));
    this.#chooseOpen(arrivals);
    if (this.#origin.loaded) this.#isFirst = false;
    this.#publish();
  }

  /** The board still lists what was answered here a moment ago. */
  #unanswered(): readonly ProjectNeedsMeAsk[] {
    const asked = new Map(this.#asks.map(({ task }) => [task.taskId, signatureOf(task)]));
    for (const [taskId, signature] of this.#answered) {
      if (asked.get(taskId) !== signature) this.#answered.delete(taskId);
    }
    return this.#asks.filter(({ task }) => !this.#answered.has(task.taskId));
  }

  /** True when the question has just come. */
  #take(ask: ProjectNeedsMeAsk): boolean {
    const { taskId } = ask.task;
    const isArrival = !this.#origin.pagedIds.has(taskId);
    const entry = this.#entries.get(taskId);
    if (!entry) {
      const isBorn = isArrival && !this.#isFirst;
      const answer = this.#io.answerOf(taskId);
      answer.follow(ask.task);
      this.#entries.set(taskId, { ask, answer, isBorn, phase: 'live' });
      return isArrival;
    }
    const isOther = signatureOf(entry.ask.task) !== signatureOf(ask.task);
    // A new question waits until it has been seen what became of the last one.
    if (entry.sent || entry.isSending || (entry.unsent && isOther)) return false;
    if (isOther && this.#confirmLater(entry)) return false;
    if (isOther) {
      const { draft } = entry.answer;
      const written = draft.copy();
      entry.answer.follow(ask.task);
      if (entry.phase === 'live' && written.isBegun && !draft.isBegun) {
        this.#settle(entry, written);
        return false;
      }
      entry.input = undefined;
      if (this.#loading?.taskId === taskId) this.#stopLoading();
    }
    const isBack = entry.phase !== 'live';
    entry.stopWaiting?.();
    entry.phase = 'live';
    entry.unsent = undefined;
    entry.ask = ask;
    return isBack && isArrival;
  }

  /**
   * What has just come is opened, unless the member is answering something else. After an answer it is the turn of the
   * next one below, which comes to where the eyes are when the answered card folds up.
   */
  #chooseOpen(arrivals: readonly ProjectNeedsMeAsk[]): void {
    const entries = this.#sorted();
    const at = entries.findIndex(({ ask }) => ask.task.taskId === this.#openId);
    const open = entries[at];
    const isLive = open?.phase === 'live';
    const { isBegun = false, hasFocus = false } = open?.answer.draft ?? {};
    if (open?.phase === 'settled' || (isLive && (isBegun || hasFocus))) return;
    const takenOver = arrivals.find(({ takeOver }) => takeOver);
    const isNext = ({ phase }: Entry) => phase === 'live';
    const arrived = entries.find((entry) => isNext(entry) && arrivals.includes(entry.ask));
    if (takenOver) this.#openId = takenOver.task.taskId;
    else if (isLive && arrived && !this.#isFirst) this.#openId = arrived.ask.task.taskId;
    else if (!isLive && open?.phase !== 'sent') {
      const next = entries.slice(at + 1).find(isNext) ?? entries.find(isNext);
      this.#openId = next?.ask.task.taskId;
    }
  }

  #sorted(): readonly Entry[] {
    const idOf = ({ ask }: Entry) => ask.task.taskId;
    return [...this.#entries.values()].sort(
      (a, b) => sinceOf(a) - sinceOf(b) || (idOf(a) < idOf(b) ? -1 : 1),
    );
  }

  #publish(): void {
    this.#loadOpen();
    this.items.value = this.#sorted().map((entry) => {
      const { ask, answer, unsent, isBorn, phase, input, sent, leftOpen } = entry;
      const isLeaving = phase === 'leaving';
      const isOpen = isLeaving ? leftOpen === true : this.#openId === ask.task.taskId;
      return {
        ask,
        draft: unsent ?? answer.draft,
        question: questionOf(entry),
        route: input?.route,
        since: sinceOf(entry),
        isOpen: isOpen || sent !== undefined,
        isBorn,
        isLeaving,
        isSettled: unsent !== undefined,
        sent,
      };
    });
  }

  /** Boards bring only the beginning of long questions. */
  #loadOpen(): void {
    const taskId = this.#openId;
    const entry = taskId === undefined ? undefined : this.#entries.get(taskId);
    if (this.#loading && this.#loading.taskId !== taskId) this.#stopLoading();
    if (taskId === undefined || entry?.phase !== 'live' || entry.input || this.#loading) return;
    const loading = { taskId, request: new AbortController() };
    this.#loading = loading;
    this.#io.input(taskId, loading.request.signal).then(
      (input) => {
        if (this.#loading !== loading) return;
        this.#loading = undefined;
        entry.input = input;
        this.#publish();
      },
      () => {
        // The beginning stays, and the next change tries again.
        if (this.#loading === loading) this.#loading = undefined;
      },
    );
  }
}

function questionOf({ ask: { task }, input }: Entry): string {
  const full = input?.waiting ? input.question : '';
  return full || task.questionPreview || task.waitingQuestion || '';
}

function sinceOf({ ask: { task }, input }: Entry): number {
  const { inputRouteLite, waitingSince, updatedAt } = task;
  const escalation = input?.route?.escalation;
  return escalation?.at ?? inputRouteLite?.escalatedAt ?? waitingSince ?? updatedAt;
}

/** Two questions of one task with the same signature are the same question. */
function signatureOf({ waitingSince = 0, questionPreview, waitingQuestion }: ProjectTaskView) {
  return `${waitingSince}:${questionPreview ?? waitingQuestion ?? ''}`;
}
