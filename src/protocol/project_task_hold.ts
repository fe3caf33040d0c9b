import {
  flag,
  integer,
  optional,
  optionalListOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asMap } from '../core/wire_json';

/** A task that waits for the release of another. */
export const ProjectTaskHeldDown = record({
  taskId: text(),
  title: text(),
});
export type ProjectTaskHeldDown = RecordOf<typeof ProjectTaskHeldDown>;

/** The task is done and keeps those after it waiting until someone releases it. */
export const ProjectTaskHeld = record({
  since: integer(),
  /** Who is to release it. */
  releaserId: optionalText(),
  downstream: optionalListOf(ProjectTaskHeldDown),
});
export type ProjectTaskHeld = RecordOf<typeof ProjectTaskHeld>;

/** How the task was last released. */
export const ProjectTaskHoldRelease = record({
  at: integer(),
  byId: text(),
  note: optionalText(),
  heldMs: integer(),
  /** The rework that the release began. */
  reworkTaskIds: textList(),
  auto: flag(),
});
export type ProjectTaskHoldRelease = RecordOf<typeof ProjectTaskHoldRelease>;

/** This task waits until another, held one is released. */
export const ProjectTaskReleaseWait = record({
  taskId: text(),
  releaserId: optionalText(),
});
export type ProjectTaskReleaseWait = RecordOf<typeof ProjectTaskReleaseWait>;

export const ProjectTaskHold = record({
  /** The task is to be held once it is done. */
  holdAfterDone: flag(),
  held: optional(ProjectTaskHeld),
  /** The member may release the task now. */
  canRelease: reads((value, task) => value === true && asMap(task.held) !== undefined),
  holdRelease: optional(ProjectTaskHoldRelease),
  releaseWait: optional(ProjectTaskReleaseWait),
  /** The server tells what the member may do with a task's text and notes. */
  editFieldsSent: reads(
    (_, task) => Object.hasOwn(task, 'canEditContent') || Object.hasOwn(task, 'canAddNote'),
  ),
});
export type ProjectTaskHold = RecordOf<typeof ProjectTaskHold>;
