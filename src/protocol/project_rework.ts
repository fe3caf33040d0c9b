import {
  from,
  integer,
  listedOnlyIf,
  optionalIf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asMap, asText } from '../core/wire_json';

/** A task that does another one over. */
export const ProjectTaskRework = listedOnlyIf(
  record({
    taskId: text(),
    title: text(),
    status: text('todo'),
    /** Which rework of the task this is, from 1 on. */
    round: integer(),
    viaTaskId: optionalText(),
    assigneeId: optionalText(),
    /** The task that is done over. */
    reworkOf: optionalText(),
  }),
  (rework) => rework.taskId !== '',
);
export type ProjectTaskRework = RecordOf<typeof ProjectTaskRework>;

/** On a rework: the task that it does over. */
export const ProjectTaskReworkOf = record({
  taskId: text(),
  title: text(),
  round: integer(),
  /** The task whose outcome led to the rework. */
  viaTaskId: from(
    'via',
    reads((via) => asText(asMap(via)?.taskId) || undefined),
  ),
  viaTitle: from(
    'via',
    reads((value) => {
      const via = asMap(value);
      return asText(via?.taskId) ? (asText(via?.title) ?? '') : undefined;
    }),
  ),
});
export type ProjectTaskReworkOf = RecordOf<typeof ProjectTaskReworkOf>;

export const reworkOf = optionalIf(ProjectTaskReworkOf, ({ taskId }) => taskId !== '');
