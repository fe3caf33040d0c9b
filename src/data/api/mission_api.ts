/*
 * Lists, reads and changes the missions of a project. Lists hang under the project's address,
 * while single missions are addressed by their own id. Where a reply is a mission itself, it
 * passes through `readMission`, so a malformed one fails with a message instead of yielding an
 * empty view. `retryAfterOf` belongs with `nudgeMissionWrapup`: it reads the waiting time out of
 * the error that a refused reminder leaves.
 */
import { KelvoApiError } from '../../core/kelvo_api_error';
import { asInt, asMap } from '../../core/wire_json';
import {
  MissionDetail,
  MissionEtaView,
  MissionNudgeResult,
  MissionView,
} from '../../protocol/mission';
import { readPage } from '../../protocol/page';
import { path } from './path';
import { mapOrFail, type RestVerbs } from './rest_verbs';

/**
 * Shared by the operations whose whole reply is the mission, not wrapped in a `mission` field.
 */
const readMission = (reply: unknown) =>
  MissionView.fromJson(mapOrFail(reply, 'Mission 响应格式异常'));

/** The missions of projects. */
export const missionApi = (verbs: RestVerbs) => ({
  async pageMissions(
    projectId: string,
    page: { closed: boolean; cursor?: string; limit?: number },
  ) {
    const { closed, cursor, limit } = page;
    // Open and closed missions are two separate lists, so a cursor from one should not be carried
    // over to the other.
    const reply = await verbs.get(path`/api/projects/${projectId}/missions`, {
      query: { view: 'page', section: closed ? 'closed' : 'active', cursor, limit },
    });
    return readPage(reply, 'missions', MissionView);
  },

  async missionsByIds(projectId: string, missionIds: readonly string[]) {
    // Only the list itself is returned: any cursor in the reply is not followed.
    const reply = await verbs.get(path`/api/projects/${projectId}/missions`, {
      query: { view: 'page', ids: missionIds.join(',') },
    });
    return MissionView.listFromJson(asMap(reply)?.missions);
  },

  /** A mission with one page of its tasks. */
  async getMissionPage(
    missionId: string,
    page: { cursor?: string; limit?: number } = {},
  ): Promise<MissionDetail> {
    const { cursor, limit = 100 } = page;
    const reply = await verbs.get(path`/api/missions/${missionId}`, {
      query: { view: 'lite', limit, cursor },
    });
    // Called only for its check. The mission must be there, but the reader needs the whole reply,
    // because the page of tasks lies beside the mission.
    mapOrFail(asMap(reply)?.mission, 'Mission 详情响应格式异常');
    return MissionDetail.fromJson(reply);
  },

  async fetchMissionCounts(missionId: string) {
    const reply = await verbs.get(path`/api/missions/${missionId}`, { query: { view: 'brief' } });
    // Reads the mission without `mapOrFail`, so a missing one is left to `fromJson` and raises no
    // message of its own here.
    return MissionView.fromJson(asMap(reply)?.mission).taskCounts;
  },

  async cancelMission(missionId: string) {
    return readMission(await verbs.post(path`/api/missions/${missionId}/cancel`, {}));
  },

  async patchMissionSwarm(missionId: string, swarm: boolean) {
    return readMission(await verbs.patch(path`/api/missions/${missionId}`, { swarm }));
  },

  /** Reminds the coordinator to wrap the mission up. */
  async nudgeMissionWrapup(missionId: string) {
    const reply = await verbs.post(path`/api/missions/${missionId}/nudge-wrapup`, {});
    // As in `getMissionPage`, the mission is checked first and the full reply is then read.
    mapOrFail(asMap(reply)?.mission, 'Mission 响应格式异常');
    return MissionNudgeResult.fromJson(reply);
  },

  async fetchMissionEta(missionId: string, signal?: AbortSignal) {
    const reply = await verbs.get(path`/api/missions/${missionId}/eta`, { signal });
    return MissionEtaView.fromJson(mapOrFail(reply, '预计时刻响应格式异常'));
  },
});

/** How long to wait before the next reminder, when one was refused as too early. */
export function retryAfterOf(error: unknown): number | undefined {
  // Other errors give undefined, so a caller can tell "wait and try again" from a real failure.
  if (!(error instanceof KelvoApiError) || error.code !== 'MISSION_NUDGE_TOO_SOON')
    return undefined;
  // Milliseconds. A reply of 5000 gives 5000, and 0 stays 0, since `??` replaces only a missing
  // value; without a usable number the wait is one minute.
  return asInt(error.details?.retryAfterMs) ?? 60_000;
}
