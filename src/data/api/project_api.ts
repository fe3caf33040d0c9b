/*
 * Reads and changes projects along with their channels, members, events and each member's local
 * environment text. A method sends one request and turns its reply into a protocol view, with no
 * state held in between. `readProject` and `readMember` are shared by the calls that return a
 * single project or member and fail on a malformed reply. Lists go through `readPage`, which is
 * told the field that holds the items, and the caller passes the cursor on.
 */
import { asBool, asMap } from '../../core/wire_json';
import { ProjectChannelView } from '../../protocol/channel';
import { ProjectLocalEnvView } from '../../protocol/my_settings';
import { readPage } from '../../protocol/page';
import {
  ProjectHome,
  ProjectMemberView,
  ProjectTodayView,
  ProjectView,
} from '../../protocol/project';
import { assigneeLoadFromJson } from '../../protocol/project_assignee_load';
import {
  ProjectCoordAnswerPage,
  type ProjectCoordAnswerScope,
} from '../../protocol/project_coord_answer';
import { ProjectEventPage } from '../../protocol/project_task_event';
import { path } from './path';
import { mapOrFail, type RestVerbs } from './rest_verbs';

/**
 * Takes the project itself, so a caller whose reply wraps it must unwrap it first, as
 * `getProjectCard` does.
 */
const readProject = (reply: unknown) => ProjectView.fromJson(mapOrFail(reply, '项目响应格式异常'));
const readMember = (reply: unknown) =>
  ProjectMemberView.fromJson(mapOrFail(reply, '成员响应格式异常'));

/** Projects with their channels, members and activity. */
export const projectApi = (verbs: RestVerbs) => ({
  async pageProjects(page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    const reply = await verbs.get('/api/projects', { query: { view: 'page', cursor, limit } });
    return readPage(reply, 'projects', ProjectView);
  },

  async createProject(project: { name: string; background: string; orgId?: string }) {
    const { name, background, orgId } = project;
    // Without an `orgId` the project is created with no organisation named in the request.
    return readProject(await verbs.post('/api/projects', { name, background, orgId }));
  },

  async getProjectCard(projectId: string) {
    const reply = await verbs.get(path`/api/projects/${projectId}`, { query: { view: 'card' } });
    // Here the project lies under `project`. If that field is missing, `readProject` receives
    // undefined and fails with its message.
    return readProject(asMap(reply)?.project);
  },

  async updateProject(projectId: string, changes: { name?: string; background?: string }) {
    const { name, background } = changes;
    // The two fields are picked out by name, so other properties on the object passed in never
    // reach the server. A field left undefined is not meant as a change, whereas an empty string
    // is sent as a value.
    return readProject(await verbs.patch(path`/api/projects/${projectId}`, { name, background }));
  },

  /** `dayStart` is the start of the member's day, in epoch milliseconds. */
  async getProjectHome(projectId: string, dayStart: number) {
    // The caller supplies the start of the day because it depends on the member's time zone.
    const reply = await verbs.get(path`/api/projects/${projectId}/home`, { query: { dayStart } });
    // The result is thrown away: this only makes sure the project is there. The reader then takes
    // the full reply, which holds more than the project.
    mapOrFail(asMap(reply)?.project, '项目首屏响应格式异常');
    return ProjectHome.fromJson(reply);
  },

  async getProjectToday(today: { projectId: string; dayStart: number; signal?: AbortSignal }) {
    const { projectId, dayStart, signal } = today;
    const reply = await verbs.get(path`/api/projects/${projectId}/today`, {
      query: { dayStart },
      signal,
    });
    // The reply as a whole is the day's view, so it is checked directly and not by a field inside
    // it.
    return ProjectTodayView.fromJson(mapOrFail(reply, '今天的账响应格式异常'));
  },

  async getAssigneeLoad(projectId: string, signal?: AbortSignal) {
    // The signal lets a caller drop the request, for instance when its page is left.
    return assigneeLoadFromJson(
      await verbs.get(path`/api/projects/${projectId}/assignee-load`, { signal }),
    );
  },

  async getCoordAnswers(
    projectId: string,
    page: ProjectCoordAnswerScope & { cursor?: string; signal?: AbortSignal },
  ) {
    const { since, forMe, missionId, cursor, signal } = page;
    // `forMe` is sent as 1 or not at all. False and undefined therefore give the same request, and
    // the word `false` never appears in the URL.
    const reply = await verbs.get(path`/api/projects/${projectId}/coord-answers`, {
      query: { since, forMe: forMe ? 1 : undefined, missionId, cursor },
      signal,
    });
    return ProjectCoordAnswerPage.fromJson(reply);
  },

  async pageProjectEvents(projectId: string, cursor?: string) {
    // An empty cursor counts as none, so a caller can pass one to start from the first page.
    const reply = await verbs.get(path`/api/projects/${projectId}/events`, {
      query: { cursor: cursor || undefined },
    });
    return ProjectEventPage.fromJson(reply);
  },

  async getMyProjectLocalEnv(projectId: string) {
    return ProjectLocalEnvView.fromJson(
      await verbs.get(path`/api/projects/${projectId}/my-local-env`),
    );
  },

  async putMyProjectLocalEnv(projectId: string, localEnvPrompt: string) {
    // The reply is read with the same view as the GET, so the caller gets back the text as the
    // server reports it and need not fetch again.
    return ProjectLocalEnvView.fromJson(
      await verbs.put(path`/api/projects/${projectId}/my-local-env`, { localEnvPrompt }),
    );
  },

  async pageProjectChannels(projectId: string, page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    const query = { cursor, limit };
    const reply = await verbs.get(path`/api/projects/${projectId}/channels`, { query });
    // The second argument must match the field name in the reply, here `channels`.
    return readPage(reply, 'channels', ProjectChannelView);
  },

  async bindProjectChannel(projectId: string, channelId: string) {
    const reply = await verbs.post(path`/api/projects/${projectId}/channels`, { channelId });
    // The reply is the bound channel itself, in the same view that the list uses.
    return ProjectChannelView.fromJson(mapOrFail(reply, '绑定群响应格式异常'));
  },

  async unbindProjectChannel(projectId: string, channelId: string) {
    const reply = await verbs.delete(path`/api/projects/${projectId}/channels/${channelId}`);
    // True only when the server says so; a reply without the flag is taken as not unbound.
    // `removeProjectMember` reads its own flag the same way.
    return asBool(asMap(reply)?.unbound) ?? false;
  },

  /** With `ids`, only those of them who are members. */
  async pageProjectMembers(
    projectId: string,
    page: { cursor?: string; limit?: number; ids?: readonly string[] } = {},
  ) {
    const { cursor, limit, ids } = page;
    // `ids?.join` keeps a missing list undefined, so the parameter is dropped and members are not
    // filtered. An empty list is different: it joins to an empty string.
    const query = { cursor, limit, ids: ids?.join(',') };
    const reply = await verbs.get(path`/api/projects/${projectId}/members`, { query });
    return readPage(reply, 'members', ProjectMemberView);
  },

  async addProjectMember(projectId: string, memberId: string) {
    return readMember(await verbs.post(path`/api/projects/${projectId}/members`, { memberId }));
  },

  async removeProjectMember(projectId: string, memberId: string) {
    const reply = await verbs.delete(path`/api/projects/${projectId}/members/${memberId}`);
    // A failed request rejects, so false means that the server answered without confirming the
    // removal.
    return asBool(asMap(reply)?.removed) ?? false;
  },

  async putProjectMemberDuty(member: { projectId: string; memberId: string; duty: string }) {
    const { projectId, memberId, duty } = member;
    // The reply is the whole member with the new duty, so a caller can replace its old entry with
    // it.
    return readMember(
      await verbs.put(path`/api/projects/${projectId}/members/${memberId}/duty`, { duty }),
    );
  },
});
