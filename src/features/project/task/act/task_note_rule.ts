import type { ProjectTaskView } from '../../../../protocol/project_task';
import { mergeNote, type ProjectTaskNote } from '../../../../protocol/project_task_note';

/*
 * What members have added to a running task for its agent, read as `TaskNoteRule.itemsOf(state, task, memberId)`: the
 * notes that the task came with, those heard of since, and the member's own that are still on their way.
 */

/** A note of the member that the server has not confirmed. */
export interface PendingNote {
  /** Also its id for the server. */
  readonly localId: string;
  readonly text: string;
  readonly createdAt: number;
  /** `refused` by the server; of a `lost` one nobody knows whether it arrived. */
  readonly failed?: 'lost' | 'refused';
}

export interface TaskNotesState {
  /** Sent, loaded or pushed since the page before, by id. */
  readonly known: ReadonlyMap<string, ProjectTaskNote>;
  /** Notes of which nothing counts but when they were delivered and read. */
  readonly receipts: ReadonlyMap<string, ProjectTaskNote>;
  readonly pending: readonly PendingNote[];
  /** The local ids of the member's notes that arrived, by the id that the server gave them. */
  readonly landed: ReadonlyMap<string, string>;
  /** There are no further ones. */
  readonly isComplete: boolean;
}

export interface TaskNoteItem {
  /** Stays the same when the server confirms the note. */
  readonly key: string;
  readonly byId: string;
  readonly text: string;
  readonly at: number;
  /** One of the two is there. */
  readonly note?: ProjectTaskNote;
  readonly pending?: PendingNote;
}

export const longestNote = 2000;
const mostNotes = 20;
/** How far the clocks of the device and the server may differ. */
const clockDifference = 60_000;

/** The oldest first, and what is on its way at the end. */
export function itemsOf(
  state: TaskNotesState,
  task: ProjectTaskView | undefined,
  memberId: string,
): readonly TaskNoteItem[] {
  const notes = notesOf(state, task);
  const localIds = new Map([...arrivedOf(state, notes, memberId), ...state.landed]);
  const arrived = new Set(localIds.values());
  return [
    ...notes.map((note) => {
      const { noteId, byId, text, createdAt } = note;
      return { key: localIds.get(noteId) ?? noteId, byId, text, at: createdAt, note };
    }),
    ...state.pending
      .filter(({ localId }) => !arrived.has(localId))
      .map((pending) => ({
        key: pending.localId,
        byId: memberId,
        text: pending.text,
        at: pending.createdAt,
        pending,
      })),
  ];
}

/** How many notes the task has, as far as the server knows. */
export function totalOf({ known }: TaskNotesState, task: ProjectTaskView | undefined): number {
  const { notes = [], notesTotal = notes.length } = task ?? {};
  const listed = new Set(notes.map(({ noteId }) => noteId));
  const newest = Math.max(0, ...notes.map(({ createdAt }) => createdAt));
  const isNew = ({ noteId, createdAt }: ProjectTaskNote) =>
    !listed.has(noteId) && createdAt >= newest;
  return Math.max(0, notesTotal) + [...known.values()].filter(isNew).length;
}

/** How many of them are not listed yet. */
export function olderCount(state: TaskNotesState, task: ProjectTaskView | undefined): number {
  if (state.isComplete) return 0;
  return Math.max(0, totalOf(state, task) - notesOf(state, task).length);
}

function isFull(state: TaskNotesState, task: ProjectTaskView): boolean {
  return task.notesBlocked === 'full' || totalOf(state, task) >= mostNotes;
}

export function canWrite(state: TaskNotesState, task: ProjectTaskView): boolean {
  return task.canAddNote && task.notesAccepted === true && !isFull(state, task);
}

function notesOf(
  { known, receipts }: TaskNotesState,
  task: ProjectTaskView | undefined,
): readonly ProjectTaskNote[] {
  const notes = new Map<string, ProjectTaskNote>();
  for (const note of [...(task?.notes ?? []), ...known.values()]) {
    const earlier = notes.get(note.noteId);
    notes.set(note.noteId, earlier ? mergeNote(earlier, note) : note);
  }
  return [...notes.values()]
    .map((note) => {
      const receipt = receipts.get(note.noteId);
      return receipt ? mergeNote(note, receipt) : note;
    })
    .sort((a, b) => a.createdAt - b.createdAt || (a.noteId < b.noteId ? -1 : 1));
}

/** Notes may be heard of before the answer to their sending comes, or without it. */
function arrivedOf(
  { pending, landed }: TaskNotesState,
  notes: readonly ProjectTaskNote[],
  memberId: string,
): ReadonlyMap<string, string> {
  const arrived = new Map<string, string>();
  for (const { localId, text, createdAt, failed } of pending) {
    if (failed === 'refused') continue;
    const copy = notes.find(
      (note) =>
        note.byId === memberId &&
        note.text === text &&
        note.createdAt >= createdAt - clockDifference &&
        !landed.has(note.noteId) &&
        !arrived.has(note.noteId),
    );
    if (copy) arrived.set(copy.noteId, localId);
  }
  return arrived;
}
