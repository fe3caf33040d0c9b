import type { ChatDecisionView } from '../../protocol/decision';
import type { DecisionDraft, DecisionRowError } from './decision_texts';

/** What the member is doing about one decision. */
interface Handling {
  draft: DecisionDraft;
  error?: DecisionRowError;
  /** Closed elsewhere; shown on for the sake of the draft. */
  frozen?: { readonly decision: ChatDecisionView; readonly state: string };
  sending: boolean;
  /** How it was closed while its answer was on its way. */
  lateClosed?: string;
  /** The last try to send the answer. */
  sent?: { readonly clientMsgId: string; readonly text: string };
}

const emptyDraft: DecisionDraft = { text: '' };

/**
 * What the member chooses and writes in answer to decisions, and what becomes of that. A draft is never lost: a
 * decision that is closed elsewhere stays, frozen, until the member has seen it.
 */
export class DecisionDrafts {
  readonly #handlings = new Map<string, Handling>();
  readonly #onChange: (channelId: string) => void;

  /** `onChange` hears of choices and of what is put away; typing renders nothing but the input. */
  constructor(onChange: (channelId: string) => void) {
    this.#onChange = onChange;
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
    handling.draft = { ...draft, choice: draft.choice === choice ? undefined : choice };
    handling.error = undefined;
    this.#onChange(channelId);
  }

  setText(decisionId: string, text: string): void {
    const handling = this.begin(decisionId);
    handling.draft = { ...handling.draft, text };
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
    this.#handlings.delete(decisionId);
  }

  clear(): void {
    this.#handlings.clear();
  }
}
