import {
  integer,
  listedOnlyIf,
  listOf,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../core/record';

/** A short message that a member adds to a running task for its agent. */
export const ProjectTaskNote = listedOnlyIf(
  record({
    noteId: text(),
    byId: text(),
    text: text(),
    createdAt: integer(),
    deliveredAt: optionalInteger(),
    readAt: optionalInteger(),
    toAgentId: text(),
  }),
  (note) => note.noteId !== '',
);
export type ProjectTaskNote = RecordOf<typeof ProjectTaskNote>;

export const ProjectTaskNotePage = record({
  notes: listOf(ProjectTaskNote),
  nextCursor: optionalText(),
});
export type ProjectTaskNotePage = RecordOf<typeof ProjectTaskNotePage>;

/** The note, completed by another copy of it. */
export function mergeNote(note: ProjectTaskNote, other: ProjectTaskNote): ProjectTaskNote {
  return {
    ...note,
    text: note.text || other.text,
    deliveredAt: note.deliveredAt ?? other.deliveredAt,
    readAt: note.readAt ?? other.readAt,
  };
}

/** The note with a receipt, which never moves a time that is known. What was read was delivered. */
export function withReceipt(note: ProjectTaskNote, state: string, at: number): ProjectTaskNote {
  const read = state === 'read';
  return {
    ...note,
    deliveredAt: note.deliveredAt ?? (read || state === 'delivered' ? at : undefined),
    readAt: note.readAt ?? (read ? at : undefined),
  };
}
