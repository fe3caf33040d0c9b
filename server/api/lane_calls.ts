/*
 * Serves the task board of a project in several arrangements. Each call first resolves the project
 * with the caller's id, then picks tasks and hands them to `lanePage`, which turns them into
 * lanes, or to `taskRow` for single rows. Answers with tasks also carry the result of `refsOf`, so
 * that rows can hold ids and the names are sent once. Counts are taken from the full task lists,
 * before paging.
 */
import type { FastifyInstance } from 'fastify';
import { pageOf } from '../core/page';
import { type Call, idsOf, intOf, type Query } from '../core/request_values';
import { lanePage } from '../projects/lanes';
import { etaOf, wrapupOf } from '../projects/mission_view';
import type { Mission, Task } from '../projects/records';
import {
  countsOf,
  missionsOf,
  needs,
  releaserOf,
  tasksOf,
  tasksOfMission,
} from '../projects/task_rules';
import { peopleRefs, taskRow } from '../projects/task_view';
import { agentPresence } from '../world/presence';
import type { World } from '../world/world';
import type { ServerContext } from './context';

const BOARD_LANES = ['todo', 'queued', 'in_progress', 'done'];
/**
 * Page sizes for missions and assignee groups; `missionBoard` uses its own only when the query
 * names no missions.
 */
const HEADS = 8;
const GROUPS = 12;

/** The task board: lanes by status, groups by assignee, and missions with lanes of their own. */
export function laneCalls(app: FastifyInstance, { world }: ServerContext): void {
  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/task-lanes',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      const tasks = tasksOf(world, id);
      const waiting = tasks.filter((task) => needs(member.id, task));
      // The group view wins over `by=mission`; plain lanes are what remains when neither is asked
      // for.
      const shown =
        query.view === 'group'
          ? groupsOf(world, tasks, member.id, query)
          : query.by === 'mission'
            ? missionBoard(world, id, tasks, member.id, query)
            : { lanes: lanesFor(world, tasks, member.id, query) };
      // The references cover all tasks of the project, not just the rows shown. `needsMe` and
      // `waitingMe` are added for the board view alone, while `needsMeCount` is in each answer.
      return {
        ...shown,
        ...refsOf(world, tasks),
        ...(query.view === 'board' && {
          needsMe: lanePage(world, tasks, 'needsMe', member.id, { limit: '10' }),
          waitingMe: tasks.filter((task) => task.question?.targetId === member.id).length,
        }),
        needsMeCount: waiting.length,
        stalledHosts: stalledHosts(world, tasks),
      };
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/tasks/rows',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      const ids = idsOf(query.ids);
      const tasks = ids.flatMap((taskId) => world.tasks.get(taskId) ?? []);
      // A task of another project is dropped here and then reported as `missing`, just like an id
      // that does not exist, so the caller learns nothing about other projects.
      const own = tasks.filter((task) => task.projectId === id);
      return {
        rows: own.map((task) => taskRow(world, task, member.id)),
        missing: ids.filter((taskId) => !own.some((task) => task.taskId === taskId)),
        ...refsOf(world, own),
      };
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/tasks/page',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      // The assignee `none` selects tasks that nobody has. With `by=mission` just the tasks
      // outside missions remain, the same set that `missionBoard` puts in `otherLanes`, so their
      // lanes can be continued here.
      const tasks = tasksOf(world, id).filter(
        (task) =>
          (!query.assignee || (task.assigneeId ?? 'none') === query.assignee) &&
          (query.by !== 'mission' || !task.missionId),
      );
      const { rows, nextCursor } = lanePage(world, tasks, query.lane ?? 'open', member.id, query);
      return { rows, nextCursor, ...refsOf(world, tasks) };
    },
  );
}

function lanesFor(world: World, tasks: readonly Task[], viewerId: string, query: Query) {
  const { view, status, alert } = query;
  // The first match decides: an alert hides status and view, and a status hides the view. `alert`
  // with `status=done` therefore gives the single lane `alert`.
  const keys = alert
    ? ['alert']
    : status
      ? [status]
      : view === 'list'
        ? ['open', 'done', 'cancelled']
        : BOARD_LANES;
  return keys.map((key) => lanePage(world, tasks, key, viewerId));
}

function groupsOf(world: World, tasks: readonly Task[], viewerId: string, query: Query) {
  // Tasks without an assignee contribute undefined, which forms a group of its own.
  const assignees = [...new Set(tasks.map((task) => task.assigneeId))];
  // The leading 0 or 1 puts the unassigned group last. The query's `groupCursor` is passed on as
  // the cursor, which keeps paging through groups apart from paging within a lane.
  const page = pageOf(assignees, (id) => [id ? 0 : 1, id ?? ''], {
    cursor: query.groupCursor,
    limit: String(GROUPS),
  });
  return {
    groups: page.items.map((assigneeId) => {
      const own = tasks.filter((task) => task.assigneeId === assigneeId);
      // The filter picks the lane shown under `open`; `counts` still covers all tasks of the
      // assignee.
      const key = query.alert ? 'alert' : (query.status ?? 'open');
      return { assigneeId, counts: countsOf(own), open: lanePage(world, own, key, viewerId) };
    }),
    nextGroupCursor: page.nextCursor,
  };
}

function missionBoard(
  world: World,
  projectId: string,
  tasks: readonly Task[],
  viewerId: string,
  query: Query,
) {
  // Undefined means that no missions were named. Then the active missions are paged and the tasks
  // outside them added; a given list, even an empty one, leaves those tasks out.
  const asked = query.missionIds === undefined ? undefined : idsOf(query.missionIds);
  const expanded = idsOf(query.expand);
  const missions = missionsOf(world, projectId).filter(
    ({ missionId, status }) => status === 'active' && (!asked || asked.includes(missionId)),
  );
  // Named missions set the page size themselves: asking for 10 requests a page of 10 instead of 8.
  // Newer missions come first, and the id separates equal times.
  const page = pageOf(missions, (mission) => [-mission.createdAt, mission.missionId], {
    cursor: query.missionCursor,
    limit: String(asked?.length || HEADS),
  });
  const others = tasks.filter((task) => !task.missionId);
  return {
    missionLanes: page.items.map((mission) =>
      laneHead(world, mission, viewerId, expanded.includes(mission.missionId)),
    ),
    missionCursor: page.nextCursor,
    ...(!asked && {
      otherLanes: lanesFor(world, others, viewerId, query),
      otherCounts: countsOf(others),
    }),
  };
}

function laneHead(world: World, mission: Mission, viewerId: string, expand: boolean) {
  const tasks = tasksOfMission(world, mission.missionId);
  const active = tasks.filter((task) => task.status === 'in_progress');
  // A head stays small: with eight tasks in progress it holds five rows and `activeTotal` 8. The
  // full lanes are built only for an expanded mission, whereas held tasks are listed in full.
  return {
    missionId: mission.missionId,
    name: mission.name,
    coordinatorAgentId: mission.coordinatorAgentId,
    updatedAt: mission.updatedAt,
    counts: countsOf(tasks),
    activeTotal: active.length,
    active: active.slice(0, 5).map((task) => ({
      ...taskRow(world, task, viewerId),
      coordinatorNoteKind: task.coordinatorNote?.kind,
    })),
    ...(expand && { lanes: BOARD_LANES.map((key) => lanePage(world, tasks, key, viewerId)) }),
    eta: etaOf(world, mission),
    wrapup: wrapupOf(world, mission),
    held: tasks
      .filter((task) => task.heldSince !== undefined)
      .map((task) => ({
        taskId: task.taskId,
        title: task.title,
        since: task.heldSince,
        releaserId: releaserOf(world, task),
        canRelease: taskRow(world, task, viewerId).canRelease,
      })),
  };
}

export function refsOf(world: World, tasks: readonly Task[]) {
  const missions = [...new Set(tasks.map((task) => task.missionId))];
  return {
    people: peopleRefs(
      world,
      tasks.flatMap((task) => [task.assigneeId, task.creatorId, task.question?.targetId]),
    ),
    missions: Object.fromEntries(
      missions.flatMap((id) => {
        const mission = world.missions.get(id ?? '');
        // A task may have no mission, or one that is not found; both add no name.
        return mission ? [[mission.missionId, mission.name]] : [];
      }),
    ),
  };
}

/** Computers that went offline while agents on them had work. */
function stalledHosts(world: World, tasks: readonly Task[]) {
  // Agents are collected by device in a set, so two running tasks of one agent name it once, and
  // two agents on the same device share one entry.
  const stalled = new Map<string, Set<string>>();
  for (const { status, assigneeId = '' } of tasks) {
    const deviceId = world.agents.get(assigneeId)?.hostDeviceId;
    // An assignee without an agent record has no device and is passed over here, before presence
    // is looked up.
    if (status !== 'in_progress' || !deviceId) continue;
    if (agentPresence(world, assigneeId).state !== 'offline') continue;
    stalled.set(deviceId, (stalled.get(deviceId) ?? new Set()).add(assigneeId));
  }
  // `ref` counts from 1 in the order in which the tasks led to the devices, so it identifies an
  // entry within this answer and not across calls.
  return [...stalled].map(([deviceId, agentIds], index) => ({
    ref: index + 1,
    since: intOf(world.devices.get(deviceId)?.lastSeenAt),
    agentIds: [...agentIds],
    deviceName: world.devices.get(deviceId)?.deviceName,
  }));
}
