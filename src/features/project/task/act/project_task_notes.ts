/*
 * Keeps the notes of one task in a single observable state, fed by the member's sending, pages of
 * older notes, pushes from the server and texts kept in storage. A sent note is pending under a
 * local id until the reply puts it among the known ones; if that fails it stays, marked, and can
 * be retried. `projectTaskNotes` holds one object for each task asked for and passes pushes on to
 * it.
 */
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../../core/notifier';
import { type Provider, provider } from '../../../../core/providers';
import { integer, type RecordOf, record, text } from '../../../../core/record';
import { nowMs } from '../../../../core/time_stamp_util';
import type { KelvoRestClient } from '../../../../data/api/kelvo_rest_client';
import * as DataProviders from '../../../../data/data_providers';
import { ProjectTaskNote, withReceipt } from '../../../../protocol/project_task_note';
import type { ClientProjectTaskNoteEnvelope } from '../../../../protocol/server_envelopes';
import { type PerTask, perTask } from './per_task';
import type { PendingNote, TaskNotesState } from './task_note_rule';
import { type KeptText, taskTexts } from './task_texts';

type NoteCalls = Pick<KelvoRestClient, 'addTaskNote' | 'pageTaskNotes'>;

interface NoteResult {
  /**
   * False without an `error` means that `retry` found nothing to send.
   */
  readonly isSent: boolean;
  readonly error?: unknown;
}

/** A note that the member may send again, in storage. */
const KeptNote = record({ localId: text(), text: text(), createdAt: integer() });
type KeptNote = RecordOf<typeof KeptNote>;

/**
 * The notes on one task, beyond those that it comes with. They outlive the task's page: what did not go out is there to
 * be sent again.
 */
export class ProjectTaskNotes {
  /**
   * Replaced as a whole on each change, with maps copied first, so an earlier value stays as it
   * was for whoever still holds it.
   */
  readonly state = new ValueNotifier<TaskNotesState>({
    known: new Map(),
    receipts: new Map(),
    pending: [],
    landed: new Map(),
    isComplete: false,
  });
  readonly loadingOlder = new ValueNotifier(false);
  readonly #taskId: string;
  readonly #calls: NoteCalls;
  readonly #kept: KeptText;

  constructor(taskId: string, calls: NoteCalls, kept: KeptText) {
    this.#taskId = taskId;
    this.#calls = calls;
    this.#kept = kept;
    // Not awaited: a note can be sent while storage is still being read, and `#load` allows for
    // that.
    void this.#load();
  }

  /** The note shows at once. */
  send(text: string): Promise<NoteResult> {
    // `localId` is also the `clientNoteId` of the request and stays the same through each retry.
    const note = { localId: crypto.randomUUID(), text, createdAt: nowMs() };
    this.#setPending([...this.state.value.pending, note]);
    return this.#post(note);
  }

  async retry(localId: string): Promise<NoteResult> {
    const note = this.state.value.pending.find((one) => one.localId === localId);
    // Only a failed note goes out again. The mark is cleared before the request starts, so a
    // second tap finds the note under way and sends nothing.
    if (!note?.failed) return { isSent: false };
    this.#mark(localId, undefined);
    return this.#post(note);
  }

  /** False only when they could not be loaded. */
  async loadOlder(): Promise<boolean> {
    // Also true while another call is loading; this one does not wait for its outcome.
    if (this.loadingOlder.value || this.state.value.isComplete) return true;
    this.loadingOlder.value = true;
    try {
      const { notes, nextCursor } = await this.#calls.pageTaskNotes(this.#taskId);
      const isComplete = nextCursor === undefined;
      this.#change({ known: this.#knownWith(notes), isComplete });
      return true;
    } catch {
      return false;
    } finally {
      this.loadingOlder.value = false;
    }
  }

  apply({ noteId, state, at, note }: ClientProjectTaskNoteEnvelope): void {
    if (state === 'created' && note) {
      this.#change({ known: this.#knownWith([ProjectTaskNote.fromJson(note)]) });
    } else if (state === 'delivered' || state === 'read') {
      const { receipts } = this.state.value;
      // A receipt may come before its note. It is then kept on a bare note with just the id, apart
      // from `known`, so that a note arriving later does not overwrite it.
      const receipt = receipts.get(noteId) ?? ProjectTaskNote.of({ noteId });
      const next = withReceipt(receipt, state, at);
      this.#change({ receipts: new Map(receipts).set(noteId, next) });
    }
  }

  async #post({ localId, text }: PendingNote): Promise<NoteResult> {
    try {
      const note = await this.#calls.addTaskNote({
        taskId: this.#taskId,
        text,
        clientNoteId: localId,
      });
      // Read after the await, since pushes and other notes may have changed the state meanwhile.
      const { landed, pending } = this.state.value;
      this.#change({
        known: this.#knownWith([note]),
        landed: new Map(landed).set(note.noteId, localId),
      });
      this.#setPending(pending.filter((one) => one.localId !== localId));
      return { isSent: true };
    } catch (error) {
      const { status = 0 } = error instanceof KelvoApiError ? error : {};
      // A status from 400 to 499 is a clear no. Anything else, such as 500 or an error without a
      // status, leaves open whether the note arrived, hence `lost`.
      this.#mark(localId, status >= 400 && status < 500 ? 'refused' : 'lost');
      return { isSent: false, error };
    }
  }

  #mark(localId: string, failed: PendingNote['failed']): void {
    const { pending } = this.state.value;
    this.#setPending(pending.map((one) => (one.localId === localId ? { ...one, failed } : one)));
  }

  #setPending(pending: readonly PendingNote[]): void {
    this.#change({ pending });
    // `failed` is left out, so a note still on its way when the page closes is stored too and
    // comes back as `lost`.
    const kept: KeptNote[] = pending.map(({ localId, text, createdAt }) => ({
      localId,
      text,
      createdAt,
    }));
    this.#kept.write(kept.length > 0 ? JSON.stringify(kept) : '');
  }

  #knownWith(notes: readonly ProjectTaskNote[]): TaskNotesState['known'] {
    const known = new Map(this.state.value.known);
    // Keyed by id: a note that comes by push, reply and page is held once, in its latest form.
    for (const note of notes) known.set(note.noteId, note);
    return known;
  }

  #change(changes: Partial<TaskNotesState>): void {
    this.state.value = { ...this.state.value, ...changes };
  }

  async #load(): Promise<void> {
    const kept = await this.#kept.read();
    if (!kept) return;
    const lost = KeptNote.listFromJson(JSON.parse(kept)).map(
      (note): PendingNote => ({ ...note, failed: 'lost' }),
    );
    // Kept notes go before those sent during the read. Saving the joined list matters as well,
    // because such a send has already overwritten storage with the new notes alone.
    this.#setPending([...lost, ...this.state.value.pending]);
  }
}

export const projectTaskNotes: Provider<PerTask<ProjectTaskNotes>> = provider(
  'projectTaskNotes',
  (ref) => {
    const calls = ref.get(DataProviders.restClient);
    const texts = ref.get(taskTexts);
    const all = perTask(
      ref,
      (taskId) => new ProjectTaskNotes(taskId, calls, texts.of(`notes/${taskId}`)),
    );
    const { taskNotes } = ref.get(DataProviders.projectNews);
    // `known` rather than `of`: news of a task that nobody asked for creates no object and is
    // dropped.
    ref.onDispose(taskNotes.listen((envelope) => all.known(envelope.taskId)?.apply(envelope)));
    return all;
  },
);
