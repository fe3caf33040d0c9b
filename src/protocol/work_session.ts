import { asFileName } from '../core/file_name';
import {
  integer,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';

/** A file that a tool produced. */
export const ObservedAttachmentRef = record({
  id: text(),
  name: reads((name) => asFileName(name) ?? ''),
  size: optionalInteger(),
  mime: optionalText(),
});
export type ObservedAttachmentRef = RecordOf<typeof ObservedAttachmentRef>;

export const WorkSessionToolDetail = record({
  name: text(),
  argsSummary: optionalText(),
  durationMs: optionalInteger(),
  outcome: optionalText(),
  errorSummary: optionalText(),
  attachment: optional(ObservedAttachmentRef),
});
export type WorkSessionToolDetail = RecordOf<typeof WorkSessionToolDetail>;

/** One step of an agent's work. */
export const WorkSessionEvent = record({
  ts: integer(),
  /**
   * "turn_start", "turn_end", "assistant_text", "steer", "tool_call", "tool_start", "tool_end",
   * "tool_result", "retry" or "error".
   */
  type: text(),
  detail: optionalText(),
  tool: optional(WorkSessionToolDetail),
  projectId: optionalText(),
});
export type WorkSessionEvent = RecordOf<typeof WorkSessionEvent>;

/** The state of an agent's session in one channel. */
export const WorkSessionSnapshot = record({
  channelId: text(),
  /** "executing" while the agent works. */
  state: text('standby'),
  currentAction: optionalText(),
  lastActiveTs: integer(),
  turnCount: integer(),
  projectId: optionalText(),
  projectName: optionalText(),
});
export type WorkSessionSnapshot = RecordOf<typeof WorkSessionSnapshot>;
