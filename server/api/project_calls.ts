import type { FastifyInstance } from 'fastify';
import { ApiError, invalid } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, intOf, textOf } from '../core/request_values';
import type { Project, Task, TaskEvent } from '../projects/records';
import { countsOf, governs, missionCountsOf, needs, tasksOf } from '../projects/task_rules';
import { peopleRefs } from '../projects/task_view';
import { tellProject } from '../projects/telling';
import type { World } from '../world/world';
import type { ServerContext } from './context';

/** The feed of a project tells less than the activity of a task. */
const FEED_EVENTS: ReadonlySet<string> = new Set([
  'created',
  'queued',
  'started',
  'completed',
  'cancelled',
  'reopened',
  'execAlert',
  'execRecovered',
  'inputRequested',
  'inputReplied',
]);

export function projectCalls(app: FastifyInstance, { world }: ServerContext): void {
  const own = (memberId: string) =>
    [...world.projects.values()].filter((project) => project.members.has(memberId));

  const view = (project: Project, viewerId: string) => {
    const tasks = tasksOf(world, project.id);
    return {
      projectId: project.id,
      name: project.name,
      background: project.background,
      orgId: project.orgId,
      creatorId: project.creatorId,
      createdAt: project.createdAt,
      updatedAt: project.updatedAt,
      memberCount: project.members.size,
      channelCount: project.channels.size,
      taskCounts: countsOf(tasks),
      waitingMe: tasks.filter((task) => task.question?.targetId === viewerId).length,
    };
  };

  app.get<Call>('/api/projects', async ({ query, member }) => {
    const page = pageOf(own(member.id), (project) => [-project.updatedAt, project.id], query);
    return {
      projects: page.items.map((project) => view(project, member.id)),
      nextCursor: page.nextCursor,
    };
  });

  app.get('/api/projects/running', async ({ member }) => {
    const tasks = own(member.id).flatMap((project) => tasksOf(world, project.id));
    return {
      running: tasks.some((task) => task.workingSince !== undefined),
      waitingMe: tasks.filter((task) => task.question?.targetId === member.id).length,
    };
  });

  app.post<Call>('/api/projects', async ({ body, member }) => {
    const name = textOf(body.name).trim();
    if (!name) throw invalid('项目名称不能为空');
    const now = Date.now();
    const project: Project = {
      id: world.ids.next('proj'),
      name,
      background: textOf(body.background),
      orgId: textOf(body.orgId) || undefined,
      creatorId: member.id,
      createdAt: now,
      updatedAt: now,
      members: new Map([[member.id, { role: 'owner', joinedAt: now }]]),
      channels: new Map(),
      localEnvs: new Map(),
    };
    world.projects.set(project.id, project);
    tellProject(world, project.id, { reason: 'project_updated' });
    return view(project, member.id);
  });

  app.get<Call<'projectId'>>('/api/projects/:projectId', async ({ params, member }) => ({
    project: view(world.project(params.projectId, member.id), member.id),
  }));

  app.patch<Call<'projectId'>>('/api/projects/:projectId', async ({ params, body, member }) => {
    const project = governed(world, params.projectId, member.id);
    if (body.name !== undefined) project.name = textOf(body.name).trim() || project.name;
    if (body.background !== undefined) project.background = textOf(body.background);
    project.updatedAt = Date.now();
    tellProject(world, project.id, { reason: 'project_updated' });
    return view(project, member.id);
  });

  app.get<Call<'projectId'>>('/api/projects/:projectId/home', async ({ params, query, member }) => {
    const project = world.project(params.projectId, member.id);
    const tasks = tasksOf(world, project.id);
    return {
      project: view(project, member.id),
      me: {
        member: project.members.has(member.id),
        role: project.members.get(member.id)?.role,
        govern: governs(project, member.id),
        needsMe: tasks.filter((task) => needs(member.id, task)).length,
        waitingMe: tasks.filter((task) => task.question?.targetId === member.id).length,
      },
      missionCounts: missionCountsOf(world, project.id),
      countsAt: Date.now(),
      today: todayOf(tasks, member.id, intOf(query.dayStart) ?? 0),
    };
  });

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/today',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      return todayOf(tasksOf(world, id), member.id, intOf(query.dayStart) ?? 0);
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/assignee-load',
    async ({ params, member }) => {
      const project = world.project(params.projectId, member.id);
      const tasks = tasksOf(world, project.id);
      const countOf = (memberId: string, status: string) =>
        tasks.filter((task) => task.assigneeId === memberId && task.status === status).length;
      return {
        at: Date.now(),
        items: [...project.members.keys()].map((memberId) => ({
          memberId,
          inProgress: countOf(memberId, 'in_progress'),
          queued: countOf(memberId, 'queued'),
        })),
      };
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/coord-answers',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      const tasks = tasksOf(world, id).filter(
        (task) => !query.missionId || task.missionId === query.missionId,
      );
      const answers = coordinatorAnswers(tasks, intOf(query.since) ?? 0).filter(
        (event) => !query.forMe || event.targetId === member.id,
      );
      const page = pageOf(answers, (event) => [-event.ts, event.eventId], query, 20);
      return {
        items: page.items.map((event) => ({
          eventId: event.eventId,
          at: event.ts,
          askerId: world.tasks.get(event.taskId)?.assigneeId,
          taskId: event.taskId,
          taskTitle: event.taskTitle,
          questionPreview: event.question,
          answerPreview: event.replyText,
          coordinatorId: event.actorId,
          durationMs: event.durationMs,
        })),
        nextCursor: page.nextCursor,
        people: peopleRefs(
          world,
          page.items.flatMap((event) => [event.actorId, world.tasks.get(event.taskId)?.assigneeId]),
        ),
      };
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/events',
    async ({ params, query, member }) => {
      const { id } = world.project(params.projectId, member.id);
      const events = tasksOf(world, id)
        .flatMap((task) => task.events)
        .filter(({ event }) => FEED_EVENTS.has(event));
      const page = pageOf(events, (event) => [-event.ts, event.eventId], query, 30);
      return {
        events: page.items.map((event) => eventView(world, event)),
        hasMore: page.nextCursor !== undefined,
        nextCursor: page.nextCursor,
      };
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/my-local-env',
    async ({ params, member }) => {
      const project = world.project(params.projectId, member.id);
      return project.localEnvs.get(member.id) ?? {};
    },
  );

  app.put<Call<'projectId'>>(
    '/api/projects/:projectId/my-local-env',
    async ({ params, body, member }) => {
      const project = world.project(params.projectId, member.id);
      const env = { localEnvPrompt: textOf(body.localEnvPrompt), updatedAt: Date.now() };
      project.localEnvs.set(member.id, env);
      world.push([member.id], 'project.changed', {
        projectId: project.id,
        reason: 'local_env_changed',
      });
      return env;
    },
  );

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/channels',
    async ({ params, query, member }) => {
      const project = world.project(params.projectId, member.id);
      const page = pageOf([...project.channels], ([id, { boundAt }]) => [boundAt, id], query);
      return {
        channels: page.items.map(([channelId, binding]) => ({
          projectId: project.id,
          channelId,
          ...binding,
        })),
        nextCursor: page.nextCursor,
      };
    },
  );

  app.post<Call<'projectId'>>(
    '/api/projects/:projectId/channels',
    async ({ params, body, member }) => {
      const project = world.project(params.projectId, member.id);
      const channel = world.channel(textOf(body.channelId), member.id);
      if (channel.channelType !== 'group') throw invalid('只能绑定群聊');
      if (channel.projectId && channel.projectId !== project.id) {
        throw new ApiError(409, 'CHANNEL_BOUND', '这个群已经绑定了别的项目');
      }
      channel.projectId = project.id;
      const binding = { boundAt: Date.now(), boundBy: member.id };
      project.channels.set(channel.id, binding);
      tellProject(world, project.id, { reason: 'channel_bound', channelId: channel.id });
      return { projectId: project.id, channelId: channel.id, ...binding };
    },
  );

  app.delete<Call<'projectId' | 'channelId'>>(
    '/api/projects/:projectId/channels/:channelId',
    async ({ params, member }) => {
      const project = world.project(params.projectId, member.id);
      const unbound = project.channels.delete(params.channelId);
      const channel = world.channels.get(params.channelId);
      if (unbound && channel) channel.projectId = undefined;
      tellProject(world, project.id, { reason: 'channel_bound', channelId: params.channelId });
      return { unbound };
    },
  );
}

/** A project that this member may change. */
export function governed(world: World, projectId: string, memberId: string): Project {
  const project = world.project(projectId, memberId);
  if (!governs(project, memberId)) {
    throw new ApiError(403, 'PROJECT_FORBIDDEN', '你没有管理这个项目的权限');
  }
  return project;
}

export function eventView(world: World, event: TaskEvent) {
  const actor = world.users.get(event.actorId);
  return {
    ...event,
    actorName: actor?.name,
    actorAvatar: actor?.avatar,
    actorType: actor?.memberType === 'agent' ? 'agent' : 'user',
  };
}

/** Questions that the coordinator answered in place of a person. */
const coordinatorAnswers = (tasks: readonly Task[], since: number): TaskEvent[] =>
  tasks
    .flatMap((task) => task.events)
    .filter((event) => event.event === 'inputReplied' && event.routeKind === 'coordinator')
    .filter((event) => event.ts >= since);

function todayOf(tasks: readonly Task[], viewerId: string, dayStart: number) {
  const now = Date.now();
  const today = tasks.flatMap((task) => task.events).filter((event) => event.ts >= dayStart);
  const happened = (kind: string) => today.filter((event) => event.event === kind);
  const asked = [...happened('inputRequested'), ...happened('inputEscalated')].filter(
    (event) => event.targetId === viewerId,
  );
  const waited = [
    ...happened('inputReplied').flatMap(({ actorId, durationMs }) =>
      actorId === viewerId ? Number(durationMs) : [],
    ),
    ...tasks.flatMap(({ question }) =>
      question?.targetId === viewerId ? now - Math.max(question.since, dayStart) : [],
    ),
  ];
  const answered = coordinatorAnswers(tasks, dayStart).filter(
    ({ targetId }) => targetId === viewerId,
  );
  return {
    dayStart,
    at: now,
    doneCount: happened('completed').length,
    askedMeCount: asked.length,
    askedMeMs: waited.reduce((total, ms) => total + ms, 0),
    coordAnsweredCount: answered.length,
    reworkCount: tasks.filter((task) => task.reworkOf && task.createdAt >= dayStart).length,
    overLimitCount: happened('overLimit').length,
    offlineMs: 0,
    coordinatorIds: [...new Set(answered.map((event) => event.actorId))],
  };
}
