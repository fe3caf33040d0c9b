/*
 * Tests how the notes on a task keep together what the member sent, what the server pushes and
 * what the task itself carries. Each test drives a `ProjectTaskNotes` with a faked API and an
 * in-memory store, then mostly looks at the rows that `TaskNoteRule` makes of its state. Requests
 * stay open until a test calls `answer` or `refuse`, so pushes can be placed before or after the
 * reply.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { ProjectTaskNote } from '../../../../protocol/project_task_note';
import { ClientProjectTaskNoteEnvelope } from '../../../../protocol/server_envelopes';
import { ProjectTaskNotes } from './project_task_notes';
import * as TaskNoteRule from './task_note_rule';

const start = 1_000_000_000;
const noteOf = (noteId: string, fields: object = {}) =>
  ProjectTaskNote.fromJson({ noteId, byId: 'me', text: '快点', createdAt: start, ...fields });
const taskWith = (fields: object) =>
  ProjectTaskView.fromJson({ canAddNote: true, notesAccepted: true, ...fields });

/**
 * Both settle the latest `addTaskNote` call only; a further call replaces them.
 */
let answer: (note: ProjectTaskNote) => void;
let refuse: (error: unknown) => void;
const addTaskNote = vi.fn(
  (_: { text: string; clientNoteId: string }) =>
    new Promise<ProjectTaskNote>((resolve, reject) => {
      answer = resolve;
      refuse = reject;
    }),
);
const pageTaskNotes = vi.fn();
/**
 * Stands for storage that outlasts one `ProjectTaskNotes`: calling `open` again reads what the one
 * before wrote.
 */
let stored: string | undefined;
const kept = {
  read: async () => stored,
  write: (text: string) => {
    stored = text || undefined;
  },
};
const open = () => new ProjectTaskNotes('t', { addTaskNote, pageTaskNotes }, kept);
let notes: ProjectTaskNotes;

/**
 * One string for each row: the text, then the note's id if the server has it, else how it failed,
 * else `sending`.
 */
const shown = (task?: ProjectTaskView) =>
  TaskNoteRule.itemsOf(notes.state.value, task, 'me').map(({ text, note, pending }) =>
    [text, note?.noteId ?? pending?.failed ?? 'sending'].join(' '),
  );
const push = (state: string, noteId: string, fields: object = {}) =>
  notes.apply(
    ClientProjectTaskNoteEnvelope.fromJson({
      taskId: 't',
      noteId,
      state,
      at: start + 5,
      ...fields,
    }),
  );

// The clock stands at `start`, so notes sent in a test and those from `noteOf` have the same
// creation time unless a test overrides it.
beforeEach(() => {
  vi.useFakeTimers({ now: start });
  stored = undefined;
  addTaskNote.mockClear();
  notes = open();
  return () => vi.useRealTimers();
});

test('a note that the server tells of before it answers stays one row', async () => {
  const sending = notes.send('快点');
  expect(shown()).toEqual(['快点 sending']);
  // The key has to survive both the push and the reply, or the row would be mounted anew as its
  // note arrives.
  const keyOf = () => TaskNoteRule.itemsOf(notes.state.value, undefined, 'me')[0]?.key;
  const key = keyOf();
  push('created', 'a', { note: noteOf('a') });
  expect([shown(), keyOf()]).toEqual([['快点 a'], key]);
  answer(noteOf('a'));
  expect(await sending).toEqual({ isSent: true });
  expect([shown(), keyOf()]).toEqual([['快点 a'], key]);
});

test('the same words twice are two notes', async () => {
  const first = notes.send('快点');
  answer(noteOf('a'));
  await first;
  // Not awaited, since no reply comes: the push alone has to turn the second row into `b` without
  // touching `a`.
  void notes.send('快点');
  expect(shown()).toEqual(['快点 a', '快点 sending']);
  push('created', 'b', { note: noteOf('b') });
  expect(shown()).toEqual(['快点 a', '快点 b']);
});

test('what did not go out waits to be sent again, also on the next page', async () => {
  const sending = notes.send('快点');
  refuse(KelvoApiError.noReply());
  await sending;
  notes = open();
  // The constructor reads storage without waiting, so the kept note turns up a little later.
  await vi.waitFor(() => expect(shown()).toEqual(['快点 lost']));
  const [note] = notes.state.value.pending;
  const again = notes.retry(note?.localId ?? '');
  expect(shown()).toEqual(['快点 sending']);
  const [[before], [now]] = addTaskNote.mock.calls as [[object], [object]];
  // The same arguments, `clientNoteId` included, let the server recognise the second attempt as
  // the same note.
  expect(now).toEqual(before);
  answer(noteOf('a'));
  await again;
  expect([shown(), stored]).toEqual([['快点 a'], undefined]);
});

test('a note whose answer was lost has arrived after all; one that was refused has not', async () => {
  const task = taskWith({ notes: [noteOf('a')] });
  // Status 0 leaves the note `lost`, and the task's own note `a` with the same words accounts for
  // it. Status 400 makes it `refused`, which no arrived note may hide. The second round also loads
  // the first round's lost note from storage, and `a` absorbs that one again.
  const outcomes: [number, string[]][] = [
    [0, ['快点 a']],
    [400, ['快点 a', '快点 refused']],
  ];
  for (const [status, rows] of outcomes) {
    notes = open();
    const sending = notes.send('快点');
    refuse(new KelvoApiError({ status, error: '' }));
    await sending;
    expect(shown(task)).toEqual(rows);
  }
});

test('receipts count, whichever way the note itself came', () => {
  // The receipts come before the note is known, and in reverse order. Reading implies delivery, so
  // the later `delivered` at `start + 9` must not move the time already set.
  push('read', 'a');
  push('delivered', 'a', { at: start + 9 });
  const [item] = TaskNoteRule.itemsOf(notes.state.value, taskWith({ notes: [noteOf('a')] }), 'me');
  expect(item?.note).toMatchObject({ deliveredAt: start + 5, readAt: start + 5 });
});

test('a task takes twenty notes, those that it does not tell of yet included', () => {
  const task = taskWith({ notes: [noteOf('a')], notesTotal: 19 });
  const canWrite = (one: ProjectTaskView) => TaskNoteRule.canWrite(notes.state.value, one);
  // Of 19 notes the task carries one, which leaves 18 older. The pushed `b` is not in that total
  // and makes it 20, so writing ends.
  expect([canWrite(task), TaskNoteRule.olderCount(notes.state.value, task)]).toEqual([true, 18]);
  push('created', 'b', { note: noteOf('b', { createdAt: start + 1 }) });
  expect(canWrite(task)).toBe(false);
  expect(canWrite(taskWith({ notesBlocked: 'full' }))).toBe(false);
});

test('older notes are loaded once, and asked for again after a failure', async () => {
  pageTaskNotes.mockRejectedValueOnce(new Error()).mockResolvedValue({ notes: [noteOf('z')] });
  expect(await notes.loadOlder()).toBe(false);
  expect(await notes.loadOlder()).toBe(true);
  expect(await notes.loadOlder()).toBe(true);
  // The failed call and the one that succeeds make two. The third finds the list complete and
  // returns true without a request, and then nothing counts as older, whatever the total says.
  expect(pageTaskNotes).toHaveBeenCalledTimes(2);
  expect(TaskNoteRule.olderCount(notes.state.value, taskWith({ notesTotal: 9 }))).toBe(0);
});
