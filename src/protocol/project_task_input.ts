import {
  flag,
  from,
  integer,
  optional,
  optionalIf,
  optionalInteger,
  optionalListOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asInt, asMap, asMapList, asText } from '../core/wire_json';

const labelsFromJson = (value: unknown): readonly string[] =>
  (asMapList(value) ?? []).flatMap(({ label }) => asText(label) ?? []);

/** The answers that a question offers: at least one. */
export const ProjectTaskInputOptions = record({
  options: reads(labelsFromJson),
  /** The place of the recommended answer in `options`. */
  recommended: reads((value, { options }) => {
    const index = asInt(value);
    if (index === undefined || index < 0) return undefined;
    return index < labelsFromJson(options).length ? index : undefined;
  }),
});
export type ProjectTaskInputOptions = RecordOf<typeof ProjectTaskInputOptions>;

export const inputOptions = optionalIf(
  ProjectTaskInputOptions,
  ({ options }) => options.length > 0,
);

/** Why a question went on to a person. */
export const ProjectTaskInputEscalation = record({
  /** "timeout", "coordinator" or "unavailable". */
  by: text('timeout'),
  note: optionalText(),
  /** The coordinator's suggestion: a text, or the place of one of the options. */
  suggestion: optionalText(),
  suggestionIndex: from('suggestion', optionalInteger()),
  at: integer(),
});
export type ProjectTaskInputEscalation = RecordOf<typeof ProjectTaskInputEscalation>;

/** Who answers a question. */
export const ProjectTaskInputRoute = record({
  /** "human", "coordinator", "unavailable" or "mustHuman". */
  routeKind: text('human'),
  humanTargetId: text(),
  /** Only a person may answer. */
  mustHuman: flag(),
  escalation: optional(ProjectTaskInputEscalation),
  coordinatorId: optionalText(),
});
export type ProjectTaskInputRoute = RecordOf<typeof ProjectTaskInputRoute>;

/** The short form of the route, on rows and cards. */
export const ProjectTaskInputRouteLite = record({
  humanTargetId: text(),
  coordinatorId: optionalText(),
  escalatedBy: optionalText(),
  escalatedAt: optionalInteger(),
});
export type ProjectTaskInputRouteLite = RecordOf<typeof ProjectTaskInputRouteLite>;

/** A message that an answer was based on. */
export const ProjectTaskInputReplyBasisItem = record({
  senderId: text(),
  senderName: text(),
  ts: integer(),
  text: text(),
});
export type ProjectTaskInputReplyBasisItem = RecordOf<typeof ProjectTaskInputReplyBasisItem>;

/** The last answer to a task's question. */
export const ProjectTaskInputReplyRecord = record({
  question: text(),
  replyText: text(),
  responderId: text(),
  responderName: text(),
  repliedAt: integer(),
  /** Who passed the answer on. */
  relayedById: optionalText(),
  relayedByName: optionalText(),
  basis: optionalListOf(ProjectTaskInputReplyBasisItem),
});
export type ProjectTaskInputReplyRecord = RecordOf<typeof ProjectTaskInputReplyRecord>;

/** The member's own words may be the last answer though nobody confirmed that they arrived. */
export function isReplyOf(
  reply: ProjectTaskInputReplyRecord | undefined,
  memberId: string,
  words = '',
): reply is ProjectTaskInputReplyRecord {
  return reply?.responderId === memberId && reply.replyText.includes(words);
}

/** What a task asks right now. */
export const ProjectTaskInputView = record({
  waiting: flag(),
  question: reads((question, { waiting }) => (waiting === true && asText(question)) || ''),
  route: reads((route, { waiting }) =>
    waiting === true && asMap(route) ? ProjectTaskInputRoute.fromJson(route) : undefined,
  ),
});
export type ProjectTaskInputView = RecordOf<typeof ProjectTaskInputView>;
