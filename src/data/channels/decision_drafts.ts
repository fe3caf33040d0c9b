import { optional, optionalInteger, type RecordOf, record, text } from '../../core/record';
import type { ChatDecisionView } from '../../protocol/decision';
import type { KeptTexts } from '../kept_texts';
import type { DecisionDraft, DecisionRowError } from './decision_texts';

/** The last try to send an answer. */
const SentAnswer = record({ clientMsgId: text(), text: text() });
type SentAnswer = RecordOf<typeof SentAnswer>;

/** A draft in storage. */
const KeptDraft = record({
  channelId: text(),
  choice: optionalInteger(),
  text: text(),
  sent: optional(SentAnswer),
});

export type KeptDecisionDrafts = Pick<KeptTexts, 'put' | 'load'>;

/** What the member is doing about one decision. */
interface Handling {
  draft: DecisionDraft;
  /** Where it is asked; known as soon as there is a draft. */
  channelId?: string;
  error?: DecisionRowError;
  /** Closed elsewhere; shown on for the sake of the draft. */
  frozen?: { readonly decision: ChatDecisionView; readonly state: string };
  sending: boolean;
  /** How it was closed while its answer was on its way. */
  lateClosed?: string;
  sent?: SentAnswer;
}

const emptyDraft: DecisionDraft = { text: '' };

/**
 * What the member chooses and writes in answer to decisions, and what becomes of that. A draft is never lost: a
 * decision that is closed elsewhere stays, frozen, until the member has seen it. Drafts outlive the page for as long as
 * their decisions are open.
 */
export class DecisionDrafts {
  /** The drafts of earlier pages are there. */
  readonly loaded: Promise<void>;
  readonly #handlings = new Map<string, Handling>();
  readonly #kept: KeptDecisionDrafts;
  readonly #onChange: (channelId: string) => void;

  /** `onChange` hears of choices and of what is put away; typing renders nothing but the input. */
  constructor(kept: KeptDecisionDrafts, onChange: (channelId: string) => void) {
    this.#kept = kept;
    this.#onChange = onChange;
    this.loaded = this.#load().catch((error) => {
      console.warn('[decisions] the stored drafts cannot be read', error);
    });
  }

  draftOf(decisionId: string): DecisionDraft {
    return this.#handlings.get(decisionId)?.draft ?? emptyDraft;
  }

  hasDraft(decisionId: string): boolean {
    const { choice, text } = this.draftOf(decisionId);
    return choice !== undefined || text.trim() !== '';
  }

  /** Picks an option; picking it again takes the choice back. */
  pick({
    channelId,
    decisionId,
    choice,
  }: {
    channelId: string;
    decisionId: string;
    choice: number;
  }) {
    const handling = this.begin(decisionId);
    const { draft } = handling;
    handling.channelId = channelId;
    handling.draft = { ...draft, choice: draft.choice === choice ? undefined : choice };
    handling.error = undefined;
    this.#keep(decisionId);
    this.#onChange(channelId);
  }

  setText({
    channelId,
    decisionId,
    text,
  }: {
    channelId: string;
    decisionId: string;
    text: string;
  }) {
    const handling = this.begin(decisionId);
    handling.channelId = channelId;
    handling.draft = { ...handling.draft, text };
    this.#keep(decisionId);
  }

  isFrozen(decisionId: string): boolean {
    return this.#handlings.get(decisionId)?.frozen !== undefined;
  }

  /** The member has seen that a frozen decision is closed. */
  acknowledge(channelId: string, decisionId: string): void {
    if (!this.isFrozen(decisionId)) return;
    this.forget(decisionId);
    this.#onChange(channelId);
  }

  // What becomes of the decisions

  handlingOf(decisionId: string): Handling | undefined {
    return this.#handlings.get(decisionId);
  }

  begin(decisionId: string): Handling {
    const handling = this.#handlings.get(decisionId) ?? { draft: emptyDraft, sending: false };
    this.#handlings.set(decisionId, handling);
    return handling;
  }

  /** The next page, too, sends the same answer again under the same id. */
  noteSent(decisionId: string, sent: SentAnswer): void {
    this.begin(decisionId).sent = sent;
    this.#keep(decisionId);
  }

  isBegunIn(channelId: string): boolean {
    return [...this.#handlings].some(
      ([id, handling]) => handling.channelId === channelId && this.hasDraft(id),
    );
  }

  frozenIn(channelId: string): readonly ChatDecisionView[] {
    return [...this.#handlings.values()].flatMap(({ frozen }) =>
      frozen?.decision.channelId === channelId ? frozen.decision : [],
    );
  }

  /** The decision is closed: with a draft it stays, frozen, else nothing is left of it. */
  settle(decision: ChatDecisionView, state: string): void {
    if (!this.hasDraft(decision.id)) {
      this.forget(decision.id);
      return;
    }
    const handling = this.begin(decision.id);
    handling.frozen = { decision, state };
    handling.error = undefined;
  }

  /** The decision is open after all. */
  thaw(decisionId: string): void {
    const handling = this.#handlings.get(decisionId);
    if (handling) handling.frozen = undefined;
  }

  forget(decisionId: string): void {
    if (this.#handlings.delete(decisionId)) this.#kept.put(decisionId, '');
  }

  /** Forgets the drafts in a channel whose decisions were closed before anybody could see it here. */
  forgetUnless(channelId: string, isOpen: (decisionId: string) => boolean): void {
    for (const [id, handling] of this.#handlings) {
      if (handling.channelId === channelId && !handling.frozen && !isOpen(id)) this.forget(id);
    }
  }

  /** What is stored goes with the sign-out by itself. */
  clear(): void {
    this.#handlings.clear();
  }

  #keep(decisionId: string): void {
    const { channelId, draft, sent } = this.begin(decisionId);
    const kept = this.hasDraft(decisionId) && JSON.stringify({ channelId, ...draft, sent });
    this.#kept.put(decisionId, kept || '');
  }

  async #load(): Promise<void> {
    for (const [id, json] of await this.#kept.load()) {
      if (this.#handlings.has(id)) continue;
      const { channelId, choice, text, sent } = KeptDraft.fromJson(JSON.parse(json));
      this.#handlings.set(id, { channelId, draft: { choice, text }, sent, sending: false });
    }
  }
}
