import type { FastifyInstance } from 'fastify';
import { invalid, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, idsOf, textOf } from '../core/request_values';
import type { Project } from '../projects/records';
import { tasksOf } from '../projects/task_rules';
import { tellProject } from '../projects/telling';
import type { ServerContext } from './context';
import { governed } from './project_calls';

/** Who works in a project. */
export function projectMemberCalls(app: FastifyInstance, { world }: ServerContext): void {
  const view = (project: Project, memberId: string) => {
    const user = world.user(memberId);
    return {
      projectId: project.id,
      memberId,
      memberType: user.memberType === 'agent' ? 'agent' : 'user',
      ...project.members.get(memberId),
      name: user.name,
      avatar: user.avatar,
      ownerId: user.ownerId,
      ownerName: user.ownerId && world.user(user.ownerId).name,
      inFlightCount: tasksOf(world, project.id).filter(
        (task) => task.assigneeId === memberId && task.status === 'in_progress',
      ).length,
    };
  };

  app.get<Call<'projectId'>>(
    '/api/projects/:projectId/members',
    async ({ params, query, member }) => {
      const project = world.project(params.projectId, member.id);
      const ids = query.ids === undefined ? undefined : new Set(idsOf(query.ids));
      const members = [...project.members].filter(([id]) => !ids || ids.has(id));
      const page = pageOf(members, ([id, { joinedAt }]) => [joinedAt, id], query);
      return {
        members: page.items.map(([id]) => view(project, id)),
        nextCursor: page.nextCursor,
      };
    },
  );

  app.post<Call<'projectId'>>(
    '/api/projects/:projectId/members',
    async ({ params, body, member }) => {
      const project = governed(world, params.projectId, member.id);
      const added = world.user(textOf(body.memberId));
      if (!project.members.has(added.id)) {
        project.members.set(added.id, { role: 'member', joinedAt: Date.now() });
        tellProject(world, project.id, { reason: 'member_changed' });
      }
      return view(project, added.id);
    },
  );

  app.delete<Call<'projectId' | 'memberId'>>(
    '/api/projects/:projectId/members/:memberId',
    async ({ params, member }) => {
      const leaves = params.memberId === member.id;
      const project = leaves
        ? world.project(params.projectId, member.id)
        : governed(world, params.projectId, member.id);
      if (params.memberId === project.creatorId) throw invalid('不能移除项目创建人');
      // Whoever is removed hears of it, too.
      tellProject(world, project.id, { reason: 'member_changed' });
      const removed = project.members.delete(params.memberId);
      return { removed };
    },
  );

  app.put<Call<'projectId' | 'memberId'>>(
    '/api/projects/:projectId/members/:memberId/duty',
    async ({ params, body, member }) => {
      const project = world.project(params.projectId, member.id);
      const membership = project.members.get(params.memberId);
      if (!membership) throw notFound('项目成员');
      membership.duty = textOf(body.duty).trim() || undefined;
      tellProject(world, project.id, { reason: 'member_changed' });
      return view(project, params.memberId);
    },
  );
}
