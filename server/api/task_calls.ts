/*
 * Serves the HTTP calls on tasks: creating, reading, changing, finishing, and the questions,
 * notes, events and downstream tasks that belong to them. Each route that names a task first goes
 * through one shared lookup, then works directly on the object held in `world`, so a change is in
 * place as soon as it is assigned. Changes that may let a task run follow one order: alter the
 * fields, tell the others, then call `enqueue`. Routes that answer with a task build its detail
 * last, so the client gets the state after those steps.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, invalid, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Body, type Call, intOf, textOf, textsOf } from '../core/request_values';
import { routeOf, stageOf } from '../projects/question_view';
import type { Task } from '../projects/records';
import {
  answer,
  cancel,
  complete,
  enqueue,
  newTask,
  release,
  start,
  stateChanged,
} from '../projects/task_changes';
import { isOpen } from '../projects/task_rules';
import { downstreamOf, peopleRefs, taskDetail } from '../projects/task_view';
import { tellProject, tellTask } from '../projects/telling';
import type { User } from '../world/user';
import type { ServerContext } from './context';
import { eventView } from './project_calls';

export function taskCalls(app: FastifyInstance, { world }: ServerContext): void {
  // The project that `world.project` returns is dropped. The call stands here so that a throw from
  // it ends the request before a route reads or changes the task.
  function taskOf(taskId: string, memberId: string): Task {
    const task = world.tasks.get(taskId);
    if (!task) throw notFound('任务');
    world.project(task.projectId, memberId);
    return task;
  }

  app.post<Call<'projectId'>>(
    '/api/projects/:projectId/tasks',
    async ({ params, body, member }) => {
      const { id: projectId } = world.project(params.projectId, member.id);
      const title = textOf(body.title).trim();
      // The title is trimmed first, so one made of spaces is refused like a missing one, before a
      // task exists.
      if (!title) throw invalid('任务标题不能为空');
      const task = newTask(world, {
        projectId,
        title,
        content: textOf(body.content),
        creatorId: member.id,
        assigneeId: textOf(body.assigneeId) || undefined,
        blockedBy: textsOf(body.blockedBy),
        parallel: typeof body.parallel === 'boolean' ? body.parallel : undefined,
        limitMinutes: intOf(body.limitMinutes),
        holdAfterDone: body.holdAfterDone === true,
      });
      // Told before `enqueue`, so that 'created' precedes whatever queueing the task sets off.
      tellTask(world, task, member.id, 'created');
      enqueue(world, task, member);
      return taskDetail(world, task, member.id);
    },
  );

  app.get<Call<'taskId'>>('/api/tasks/:taskId', async ({ params, member }) =>
    taskDetail(world, taskOf(params.taskId, member.id), member.id),
  );

  // Each field is applied only if the body holds it. The content goes first: a stale edit throws
  // before any other field of the same call has been touched.
  app.patch<Call<'taskId'>>('/api/tasks/:taskId', async ({ params, body, member }) => {
    const task = taskOf(params.taskId, member.id);
    if (body.contentRev !== undefined) editContent(task, body, member);
    if (body.assigneeId !== undefined) {
      reassign(task, textOf(body.assigneeId), member, body.restart === true);
    }
    // Null clears the choice, while false is kept as a choice of its own, since `??` replaces only
    // null and undefined.
    if (body.parallel !== undefined) task.parallel = (body.parallel as boolean | null) ?? undefined;
    if (body.holdAfterDone !== undefined) task.holdAfterDone = body.holdAfterDone === true;
    // Both flags share one message, so a call that sets the two of them tells the project once.
    if (body.parallel !== undefined || body.holdAfterDone !== undefined) {
      // No event in the life of the task, yet others see it.
      task.updatedAt = Date.now();
      tellProject(world, task.projectId, { reason: 'task_changed', tasks: [task] });
    }
    if (body.limitMinutes !== undefined) {
      // A value that is no number, such as null, removes the limit; '90' and 90.7 both give 90.
      task.limitMinutes = intOf(body.limitMinutes);
      tellTask(world, task, member.id, 'limitChanged', { limitMinutes: task.limitMinutes });
    }
    // Comes last, so the action meets the task as the other fields of this call left it, for
    // example with its new assignee.
    if (body.action !== undefined) act(task, textOf(body.action), body, member);
    return taskDetail(world, task, member.id);
  });

  /** An edit builds upon the text that its writer saw; a newer one refuses it. */
  function editContent(task: Task, body: Body, member: User): void {
    // The revision is compared strictly, so '4' does not match 4. A changed text outranks a
    // started task: with the task at revision 4 and in progress, a writer who sends 3 gets
    // 'edited', and one who sends 4 gets 'started'.
    const reason =
      task.contentRev !== body.contentRev
        ? 'edited'
        : ['todo', 'queued'].includes(task.status)
          ? undefined
          : 'started';
    if (reason) {
      // `ApiError` spreads the details into its body, so the refusal carries the current task and
      // the client can show the newer text at once.
      const details = { reason, task: taskDetail(world, task, member.id) };
      const error = reason === 'edited' ? '任务内容已经变了' : '任务已经开工，内容不能再改';
      throw new ApiError(409, 'PROJECT_TASK_EDIT_STALE', error, details);
    }
    // A blank title keeps the old one, but an empty content is accepted and clears the text.
    task.title = textOf(body.title).trim() || task.title;
    if (body.content !== undefined) task.content = textOf(body.content);
    // Raising the number makes each copy read before this edit stale: after 4 becomes 5, a second
    // writer still holding 4 is refused.
    task.contentRev++;
    task.contentEditedAt = Date.now();
    tellTask(world, task, member.id, 'edited', { changedFields: 'content' });
  }

  // Hands an open task to someone else, or to nobody if the id is empty. Without `restart` a
  // running task keeps its status, its step and the time worked so far; with it the task begins
  // again from nothing.
  function reassign(task: Task, assigneeId: string, member: User, restart: boolean): void {
    if (!isOpen(task)) throw stateChanged('任务已经结束');
    // Read before the next line overwrites it, as the message needs both the old and the new
    // assignee.
    const fromId = task.assigneeId;
    task.assigneeId = assigneeId || undefined;
    // Nobody waits for the answer any more.
    if (task.question) task.workingSince = Date.now();
    task.question = undefined;
    // Must follow the lines on the question: they may have just set `workingSince`, which a
    // restart has to clear again.
    if (restart) {
      task.execAlert = undefined;
      task.currentStep = undefined;
      task.coordinatorNote = undefined;
      task.startedAt = undefined;
      task.workingSince = undefined;
      task.workedMs = 0;
    }
    if (restart || task.status === 'queued') task.status = 'todo';
    const routeKind = restart ? 'restart' : undefined;
    tellTask(world, task, member.id, 'reassigned', { fromId, targetId: assigneeId, routeKind });
    enqueue(world, task, member);
  }

  function act(task: Task, action: string, body: Body, member: User): void {
    if (action === 'cancel') {
      // Collected before anything is cancelled. Tasks that have already ended are left out, and
      // the rest are touched only if the body asks for it.
      const waiting = downstreamOf(world, task).filter(isOpen);
      // They go first: else they would begin now that nothing holds them up.
      if (body.downstream === 'cancel') {
        for (const one of waiting) cancel(world, one, member, task.taskId);
      }
      cancel(world, task, member);
    } else if (action === 'reopen') {
      if (isOpen(task)) throw stateChanged('任务还没有结束');
      task.status = 'todo';
      // Only the end is undone. Unlike a restart in `reassign`, the time worked and the current
      // step stay.
      task.doneAt = undefined;
      tellTask(world, task, member.id, 'reopened');
      enqueue(world, task, member);
    } else if (action === 'start') start(world, task, member.id, false);
    else throw invalid('不认识的操作');
  }

  app.post<Call<'taskId'>>('/api/tasks/:taskId/complete', async ({ params, body, member }) => {
    const task = taskOf(params.taskId, member.id);
    // Either the assignee or the creator will do; for a task without an assignee that leaves the
    // creator.
    if (task.assigneeId !== member.id && task.creatorId !== member.id) {
      throw new ApiError(403, 'PROJECT_FORBIDDEN', '只有负责人可以完成这个任务');
    }
    complete(world, task, member, textOf(body.summary));
    return taskDetail(world, task, member.id);
  });

  app.post<Call<'taskId'>>('/api/tasks/:taskId/release', async ({ params, member }) => {
    const task = taskOf(params.taskId, member.id);
    const releasedDownstream = release(world, task, member);
    return { task: taskDetail(world, task, member.id), releasedDownstream };
  });

  // Two routes with the same ending. The first drops what the task waits for, the second what it
  // holds; both then hand the changed task to `enqueue`.
  for (const action of ['stop-waiting', 'release-resources'] as const) {
    app.post<Call<'taskId'>>(`/api/tasks/:taskId/${action}`, async ({ params, member }) => {
      const task = taskOf(params.taskId, member.id);
      if (action === 'stop-waiting') {
        task.blockedBy = [];
        task.wantedResources = undefined;
      } else task.heldResources = undefined;
      tellTask(world, task, member.id, 'edited', { changedFields: 'blockedBy' });
      enqueue(world, task, member);
      return taskDetail(world, task, member.id);
    });
  }

  app.get<Call<'taskId'>>('/api/tasks/:taskId/input', async ({ params, member }) => {
    const task = taskOf(params.taskId, member.id);
    const { question, lastInputReply } = task;
    if (!question) return { waiting: false, lastInputReply };
    return {
      waiting: true,
      question: question.text,
      options: question.options?.map((label) => ({ label })),
      inputStage: stageOf(task),
      waitingTargetId: question.targetId,
      waitingSince: question.since,
      route: routeOf(world, task),
    };
  });

  app.post<Call<'taskId'>>('/api/tasks/:taskId/reply-input', async ({ params, body, member }) => {
    const task = taskOf(params.taskId, member.id);
    // `reassign` clears the question too, so a reply that arrives after a reassignment ends here.
    if (!task.question) throw stateChanged('这个问题已经有人答过了');
    // A missing index becomes -1, which no array holds, so it reads as no choice, just as an index
    // past the end does.
    const chosen = task.question.options?.[intOf(body.optionIndex) ?? -1];
    // An option and a text may come together and are joined by a line break; `filter` drops
    // whichever is absent, so neither leaves an empty line.
    const reply = [chosen, textOf(body.text).trim()].filter(Boolean).join('\n');
    if (!reply) throw invalid('回答要选一项或写一句');
    answer(world, task, member, reply);
    return taskDetail(world, task, member.id);
  });

  app.get<Call<'taskId'>>('/api/tasks/:taskId/notes', async ({ params, query, member }) => {
    const { notes } = taskOf(params.taskId, member.id);
    // `pageOf` sorts ascending, so the negated time puts the newest first. The id separates notes
    // of the same millisecond: without it, one left over for the next page would equal the cursor
    // and be skipped.
    const page = pageOf(notes, (note) => [-note.createdAt, note.noteId], query, 20);
    return { notes: page.items, nextCursor: page.nextCursor };
  });

  app.post<Call<'taskId'>>('/api/tasks/:taskId/notes', async ({ params, body, member }) => {
    const task = taskOf(params.taskId, member.id);
    // An id chosen by the client makes a repeated call harmless: the note found under it is
    // returned and nothing is added or sent.
    const noteId = textOf(body.clientNoteId) || world.ids.next('note');
    const known = task.notes.find((note) => note.noteId === noteId);
    if (known) return { note: known };
    const { taskId, projectId, assigneeId } = task;
    // Checked after the search for a known note, so a repeat still succeeds when the task has
    // ended in the meantime.
    if (task.status !== 'in_progress' || !assigneeId) throw stateChanged('任务不在进行中');
    const at = Date.now();
    const note = {
      noteId,
      byId: member.id,
      text: textOf(body.text),
      createdAt: at,
      toAgentId: assigneeId,
      deliveredAt: at,
    };
    task.notes.push(note);
    world.push(world.project(projectId, member.id).members.keys(), 'project.task.note', {
      projectId,
      taskId,
      noteId,
      state: 'created',
      at,
      note,
    });
    return { note };
  });

  app.get<Call<'taskId'>>('/api/tasks/:taskId/events', async ({ params, query, member }) => {
    const { events } = taskOf(params.taskId, member.id);
    const page = pageOf(events, (event) => [-event.ts, event.eventId], query, 20);
    return {
      events: page.items.map((event) => eventView(world, event)),
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call<'taskId'>>('/api/tasks/:taskId/downstream', async ({ params, query, member }) => {
    const downstream = downstreamOf(world, taskOf(params.taskId, member.id)).filter(isOpen);
    // The list is cut but `total` is not: of 7 open tasks, a call without a limit gets 4 and the
    // total 7. A limit of 0 gives the count alone, and `people` covers just the tasks listed.
    const items = downstream.slice(0, intOf(query.limit) ?? 4);
    return {
      items: items.map(({ taskId, title, status, assigneeId, missionId }) => ({
        taskId,
        title,
        status,
        assigneeId,
        missionId,
        depth: 1,
      })),
      total: downstream.length,
      people: peopleRefs(
        world,
        items.map((task) => task.assigneeId),
      ),
    };
  });
}
