/*
 * Shows the missions of a project with their tasks, lanes and estimate, and lets a member set
 * `swarm`, cancel a mission or nudge it to wrap up. Calls that name a mission start at
 * `missionOf`, which also looks up its project for the member. Views are built from the shared
 * world after a change, so an answer shows the new state.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, idsOf } from '../core/request_values';
import { lanePage } from '../projects/lanes';
import { cancelMission, nudge, tellMission } from '../projects/mission_changes';
import { etaOf, missionView } from '../projects/mission_view';
import type { Mission } from '../projects/records';
import { isPendingWrapup, missionsOf, tasksOfMission } from '../projects/task_rules';
import { peopleRefs, taskRef, taskRow } from '../projects/task_view';
import type { ServerContext } from './context';
import { refsOf } from './lane_calls';

const NUDGE_PAUSE_MS = 60_000;
/**
 * Lanes of the combined view, in the order they are answered, with the number of rows each starts
 * with. The limits are text because they stand in for query values, which arrive as text.
 */
const LANES = { in_progress: '10', queued: '5', todo: '5', done: '1' };

export function missionCalls(app: FastifyInstance, { world }: ServerContext): void {
  function missionOf(missionId: string, memberId: string): Mission {
    const mission = world.missions.get(missionId);
    if (!mission) throw notFound('Mission ');
    // The result isn't used. The lookup is made with the member's id so that it can refuse the
    // request before the mission is handed out.
    world.project(mission.projectId, memberId);
    return mission;
  }

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/missions',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      const ids = query.ids === undefined ? undefined : idsOf(query.ids);
      const closed = query.section === 'closed';
      // Given ids win over the section. Otherwise the two booleans must differ: for `closed`, an
      // active mission compares true with true and is dropped, while for another section or none,
      // only active missions pass.
      const missions = missionsOf(world, id).filter((mission) =>
        ids ? ids.includes(mission.missionId) : closed !== (mission.status === 'active'),
      );
      // Negating the time puts the latest change first in an ascending order, and the id separates
      // missions changed in the same millisecond.
      const page = pageOf(missions, (mission) => [-mission.updatedAt, mission.missionId], query);
      return {
        missions: page.items.map((mission) => missionView(world, mission)),
        nextCursor: page.nextCursor,
      };
    },
  );

  app.get<Call<'missionId'>>('/api/missions/:missionId', async ({ params, query, member }) => {
    const mission = missionOf(params.missionId, member.id);
    const view = missionView(world, mission);
    if (query.view === 'brief') return { mission: view };
    const tasks = tasksOfMission(world, mission.missionId);
    const page = pageOf(tasks, (task) => [task.createdAt, task.taskId], query, 100);
    // Blockers are looked up among all tasks of the world, so they needn't be on this page. An
    // unknown id becomes an empty array and vanishes in `flatMap`; a blocker shared by two tasks
    // appears twice here but ends up under one key in `refs`.
    const refs = page.items
      .flatMap((task) => task.blockedBy)
      .flatMap((id) => world.tasks.get(id) ?? []);
    return {
      mission: view,
      tasks: page.items.map((task) => taskRow(world, task, member.id)),
      tasksNextCursor: page.nextCursor,
      refs: Object.fromEntries(refs.map((task) => [task.taskId, taskRef(task)])),
      people: peopleRefs(world, [
        mission.initiatorId,
        mission.coordinatorAgentId,
        ...page.items.map((task) => task.assigneeId),
      ]),
    };
  });

  app.get<Call<'missionId'>>(
    '/api/missions/:missionId/lanes',
    async ({ params, query, member }) => {
      const mission = missionOf(params.missionId, member.id);
      const tasks = tasksOfMission(world, mission.missionId);
      // A named lane is paged with the caller's own query. The references still cover all tasks of
      // the mission, not just the rows returned.
      if (query.lane) {
        const { rows, nextCursor } = lanePage(world, tasks, query.lane, member.id, query);
        return { rows, nextCursor, ...refsOf(world, tasks) };
      }
      return {
        lanes: Object.entries(LANES).map(([key, limit]) =>
          lanePage(world, tasks, key, member.id, { limit }),
        ),
        ...refsOf(world, tasks),
      };
    },
  );

  app.get<Call<'missionId'>>(
    '/api/missions/:missionId/eta',
    async ({ params, member }) => etaOf(world, missionOf(params.missionId, member.id)) ?? {},
  );

  app.patch<Call<'missionId'>>('/api/missions/:missionId', async ({ params, body, member }) => {
    const mission = missionOf(params.missionId, member.id);
    mission.swarm = body.swarm === true;
    tellMission(world, mission);
    return missionView(world, mission);
  });

  app.post<Call<'missionId'>>('/api/missions/:missionId/cancel', async ({ params, member }) => {
    const mission = missionOf(params.missionId, member.id);
    if (mission.status !== 'active') {
      throw new ApiError(400, 'MISSION_INVALID', 'Mission 已经结束');
    }
    cancelMission(world, mission, member);
    return missionView(world, mission);
  });

  app.post<Call<'missionId'>>(
    '/api/missions/:missionId/nudge-wrapup',
    async ({ params, member }) => {
      const mission = missionOf(params.missionId, member.id);
      // This check comes before the pause, so a mission that isn't waiting for its wrap-up gets
      // the 400 even right after a nudge.
      if (!isPendingWrapup(world, mission)) {
        throw new ApiError(400, 'MISSION_INVALID', '这个 Mission 现在不用收尾');
      }
      // Without an earlier nudge the time counts as 0, so the pause is long over. A nudge 45
      // seconds ago leaves 60,000 - 45,000 = 15,000 ms, which goes out with the 429 to tell the
      // client how long to wait. After exactly 60 seconds the rest is 0 and the nudge goes
      // through.
      const lastAt = mission.nudges.at(-1)?.at ?? 0;
      const retryAfterMs = lastAt + NUDGE_PAUSE_MS - Date.now();
      if (retryAfterMs > 0) {
        throw new ApiError(429, 'MISSION_NUDGE_TOO_SOON', '刚刚催过，请稍等', { retryAfterMs });
      }
      nudge(world, mission, member);
      return { mission: missionView(world, mission), delivered: true };
    },
  );
}
