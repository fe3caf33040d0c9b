import {
  integer,
  listedOnlyIf,
  listOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asInt, asStringList, type JsonMap } from '../core/wire_json';

const choicesOf = (json: JsonMap) => asStringList(json.options) ?? [];

/** A question that an agent asks the member inside a chat. */
export const ChatDecisionView = listedOnlyIf(
  record({
    id: text(),
    channelId: text(),
    projectKey: optionalText(),
    /** The agent's message that asks. */
    messageId: text(),
    /** The question's place among those of its message, from 1. */
    idx: integer(1),
    askerId: text(),
    askerName: text(),
    ask: text(),
    /** The choices; absent when there is none to choose from. */
    options: reads((_, json): readonly string[] | undefined => {
      const choices = choicesOf(json);
      return choices.length > 0 ? choices : undefined;
    }),
    /** Index into `options`. */
    recommended: reads((value, json) => {
      const index = asInt(value);
      return index !== undefined && index >= 0 && index < choicesOf(json).length
        ? index
        : undefined;
    }),
    /** "open" while it waits for an answer. */
    state: text('closed'),
    createdAt: integer(),
  }),
  ({ id }) => id !== '',
);
export type ChatDecisionView = RecordOf<typeof ChatDecisionView>;

export function isOpenDecision(decision: ChatDecisionView): boolean {
  return decision.state === 'open';
}

/** Oldest first; the questions of one message in their order. */
export function compareDecisions(a: ChatDecisionView, b: ChatDecisionView): number {
  return a.createdAt - b.createdAt || a.idx - b.idx || (a.id < b.id ? -1 : Number(a.id > b.id));
}

export const ChatDecisionList = record({
  decisions: listOf(ChatDecisionView),
  /** All open decisions of the channel; the list may hold fewer. */
  openTotal: reads(
    (value, json) => asInt(value) ?? ChatDecisionView.listFromJson(json.decisions).length,
  ),
});
export type ChatDecisionList = RecordOf<typeof ChatDecisionList>;

export const ChatDecisionDismissResult = record({
  /** Decisions of the channel that are still open. */
  openDecisions: integer(),
});
export type ChatDecisionDismissResult = RecordOf<typeof ChatDecisionDismissResult>;
