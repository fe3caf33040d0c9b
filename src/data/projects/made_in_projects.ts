/*
 * Sets up MadeOnce for tasks and for projects: each gets a call that creates the thing and a
 * search that recognises one already created from the same draft. The searches first narrow by
 * server time, keeping only what is later than a given mark, and then compare the draft's fields.
 * The marks come from data already loaded, the project's home or the list of projects. A search
 * may return none, one or several matches.
 */
import { KelvoApiError } from '../../core/kelvo_api_error';
import type { ProjectHome, ProjectView } from '../../protocol/project';
import type { ProjectTaskView } from '../../protocol/project_task';
import type { ProjectTaskDraft } from '../../protocol/project_task_edit';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import { type KeptCalls, MadeOnce } from '../made_once';
import type { ProjectPagedList } from '../project_paged_list';
import { dayStart } from './project_days';

export type ProjectDraft = Parameters<KelvoRestClient['createProject']>[0];

interface NewTask {
  readonly projectId: string;
  readonly draft: ProjectTaskDraft;
}

interface MakingSetup {
  readonly client: KelvoRestClient;
  readonly kept: KeptCalls;
  readonly memberId: () => string | undefined;
  readonly homeOf: (projectId: string) => ProjectHome | undefined;
  readonly projects: () => ProjectPagedList<ProjectView> | undefined;
}

/** What is new is told by the server's own times: those of this device may be others. */
export function newTasks({ client, kept, memberId, homeOf }: MakingSetup) {
  return new MadeOnce<NewTask, ProjectTaskView, number>(kept, {
    kind: 'task',
    make: ({ projectId, draft }) => client.createProjectTask(projectId, draft),
    idOf: ({ taskId }) => taskId,
    // A home that is not loaded gives undefined, and so does a countsAt of 0, because of the `||`.
    known: ({ projectId }) => homeOf(projectId)?.countsAt || undefined,
    async find({ projectId, draft }, since) {
      // By now the task may be anywhere on the board, even done.
      const { events } = await client.pageProjectEvents(projectId);
      // Strictly later: an event at the very time of the mark counts as known already.
      const own = events.filter(
        ({ event, actorId, ts }) => event === 'created' && actorId === memberId() && ts > since,
      );
      const tasks = await Promise.all(
        own.map(({ taskId }) =>
          client.getProjectTask(taskId, { detail: true }).catch((error) => {
            // A task that is gone becomes an empty array, which `flat()` drops below. Another
            // error rejects the whole search, so that a failed read does not pass for "not found".
            if (error instanceof KelvoApiError && error.isGone) return [];
            throw error;
          }),
        ),
      );
      // Title and content must match exactly. A draft without an assignee matches whoever has the
      // task now.
      const { title, content, assigneeId } = draft;
      // Whoever has cancelled it since wants a new one.
      return tasks
        .flat()
        .filter(
          (task) =>
            task.status !== 'cancelled' &&
            task.title === title &&
            task.content === content &&
            (!assigneeId || task.assigneeId === assigneeId),
        );
    },
  });
}

export function newProjects({ client, kept, projects }: MakingSetup) {
  return new MadeOnce<ProjectDraft, ProjectView, number>(kept, {
    kind: 'project',
    make: (draft) => client.createProject(draft),
    idOf: ({ projectId }) => projectId,
    known() {
      const list = projects();
      // The 0 keeps an empty loaded list from giving -Infinity; creation times 5 and 9 give 9. A
      // list not loaded yet gives undefined, which is not the same as having no projects.
      return list?.loaded ? Math.max(0, ...list.items.map((one) => one.createdAt)) : undefined;
    },
    async find({ name, background, orgId }, since) {
      const { items } = await client.pageProjects({ limit: 200 });
      const namesakes = items.filter(
        (one) => one.createdAt > since && one.name === name && one.orgId === orgId,
      );
      const found = await Promise.all(
        namesakes.map(async ({ projectId }) => {
          // Background and role are read per namesake, from its card and its home. The role keeps
          // out a namesake that the member does not own.
          const [project, { me }] = await Promise.all([
            client.getProjectCard(projectId),
            client.getProjectHome(projectId, dayStart()),
          ]);
          return project.background === background && me.role === 'owner' ? project : [];
        }),
      );
      return found.flat();
    },
  });
}
