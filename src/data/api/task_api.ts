/*
 * Wraps the task endpoints of the REST API: each method fills the ids into a path, sends the
 * request through the given `RestVerbs` and reads the reply into a protocol view. Methods that
 * return the task itself share `readTask`, which refuses a reply that is no object. Nothing is
 * kept between calls, so a caller has to take the returned task as the new state.
 */
import { asMap } from '../../core/wire_json';
import { readPage } from '../../protocol/page';
import {
  ProjectTaskDownstreamView,
  ProjectTaskReleaseResult,
  ProjectTaskView,
} from '../../protocol/project_task';
import type {
  ProjectTaskContentPatch,
  ProjectTaskDraft,
  ProjectTaskPatch,
} from '../../protocol/project_task_edit';
import { ProjectTaskEventView } from '../../protocol/project_task_event';
import { ProjectTaskInputView } from '../../protocol/project_task_input';
import { ProjectTaskNote, ProjectTaskNotePage } from '../../protocol/project_task_note';
import { path } from './path';
import { mapOrFail, type RestVerbs, textOrFail } from './rest_verbs';

const readTask = (reply: unknown) => ProjectTaskView.fromJson(mapOrFail(reply, '任务响应格式异常'));

/** The tasks of projects, with their questions, notes and events. */
export const taskApi = (verbs: RestVerbs) => ({
  async createProjectTask(projectId: string, draft: ProjectTaskDraft) {
    // False becomes undefined, which JSON leaves out, so the field is sent only when it is true.
    const body = { ...draft, holdAfterDone: draft.holdAfterDone || undefined };
    return readTask(await verbs.post(path`/api/projects/${projectId}/tasks`, body));
  },

  async getProjectTask(taskId: string, { detail = false } = {}) {
    // Without `detail` the request carries no `view` at all.
    const query = { view: detail ? 'detail' : undefined };
    return readTask(await verbs.get(path`/api/tasks/${taskId}`, { query }));
  },

  async updateProjectTask(taskId: string, patch: ProjectTaskPatch | ProjectTaskContentPatch) {
    return readTask(await verbs.patch(path`/api/tasks/${taskId}`, patch));
  },

  async completeProjectTask(taskId: string, summary: string) {
    return readTask(await verbs.post(path`/api/tasks/${taskId}/complete`, { summary }));
  },

  async stopWaiting(taskId: string) {
    // The empty object still goes out as a JSON body with its content type.
    return readTask(await verbs.post(path`/api/tasks/${taskId}/stop-waiting`, {}));
  },

  async releaseResources(taskId: string) {
    return readTask(await verbs.post(path`/api/tasks/${taskId}/release-resources`, {}));
  },

  async releaseHeldTask(taskId: string) {
    const reply = await verbs.post(path`/api/tasks/${taskId}/release`, {});
    // Only a check: the result is read from the whole reply, but a reply without its task must
    // fail here.
    mapOrFail(asMap(reply)?.task, '任务响应格式异常');
    return ProjectTaskReleaseResult.fromJson(reply);
  },

  async getTaskInput(taskId: string, signal?: AbortSignal) {
    // A request given up through the signal rejects with the same error as a lost connection, so
    // the caller must look at its own signal to tell them apart.
    return ProjectTaskInputView.fromJson(
      await verbs.get(path`/api/tasks/${taskId}/input`, { signal }),
    );
  },

  async replyTaskInput(taskId: string, text: string) {
    // The reply is not read, so its shape cannot make a delivered answer look failed.
    await verbs.post(path`/api/tasks/${taskId}/reply-input`, { text });
  },

  /** The same, for who shows the task. */
  async replyTaskInputView(taskId: string, text: string) {
    return readTask(await verbs.post(path`/api/tasks/${taskId}/reply-input`, { text }));
  },

  /** Answers with one of the options, a text of one's own, or both. */
  async replyTaskInputWith(taskId: string, answer: { optionIndex?: number; text?: string }) {
    const { optionIndex } = answer;
    // A text of blanks alone counts as none; any other goes out as typed, with its outer blanks.
    const text = answer.text?.trim() ? answer.text : undefined;
    // Compared with undefined because option 0 is a valid choice: { optionIndex: 0 } passes, {
    // text: '  ' } does not.
    if (optionIndex === undefined && text === undefined) {
      // The method is async, so this reaches the caller as a rejected promise, before anything is
      // sent.
      throw new RangeError('回答要选一项或写一句');
    }
    return readTask(
      await verbs.post(path`/api/tasks/${taskId}/reply-input`, { text, optionIndex }),
    );
  },

  async addTaskNote(note: { taskId: string; text: string; clientNoteId: string }) {
    const { taskId, text, clientNoteId } = note;
    const reply = await verbs.post(path`/api/tasks/${taskId}/notes`, { text, clientNoteId });
    const added = ProjectTaskNote.fromJson(asMap(reply)?.note);
    // Called for its failure only: a note without an id must not be returned as added.
    textOrFail(added.noteId, '补的话响应格式异常');
    return added;
  },

  async pageTaskNotes(taskId: string, signal?: AbortSignal) {
    return ProjectTaskNotePage.fromJson(
      await verbs.get(path`/api/tasks/${taskId}/notes`, { query: { limit: 20 }, signal }),
    );
  },

  /** Newest first. */
  async pageTaskEventsV130(taskId: string, page: { cursor?: string; limit?: number } = {}) {
    // The cursor and the limit are left out when undefined, while the order is asked for
    // explicitly.
    const { cursor, limit } = page;
    const reply = await verbs.get(path`/api/tasks/${taskId}/events`, {
      query: { view: 'page', order: 'desc', cursor, limit, v: '1.131' },
    });
    return readPage(reply, 'events', ProjectTaskEventView);
  },

  async getTaskDownstream(taskId: string, signal?: AbortSignal) {
    return ProjectTaskDownstreamView.fromJson(
      await verbs.get(path`/api/tasks/${taskId}/downstream`, { query: { limit: 4 }, signal }),
    );
  },
});
