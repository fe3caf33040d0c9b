/*
 * Lists a member's orgs and, inside one of them, the department tree, the people and the open join
 * requests, which admins approve or reject. Calls on a single org begin with `orgOf`, and those on
 * join requests add an admin check. An answered request is removed from the org's map, so the list
 * shows what is still open.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, forbidden, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import type { Call } from '../core/request_values';
import { initialOf, letterRank } from '../world/initial';
import type { Org } from '../world/org';
import { isAdmin, orgsOf } from '../world/orgs';
import { isMatch } from '../world/search';
import { type User, userCard } from '../world/user';
import type { ServerContext } from './context';

export function orgCalls(app: FastifyInstance, { world }: ServerContext): void {
  // Someone who isn't a member gets the same not-found error as for an org that doesn't exist.
  function orgOf(orgId: string, memberId: string): Org {
    const org = world.orgs.get(orgId);
    if (!org?.members.has(memberId)) throw notFound('企业');
    return org;
  }

  app.get<Call>('/api/orgs', async ({ query, member }) => {
    const page = pageOf(orgsOf(world, member.id), (org) => [org.id], query);
    return {
      orgs: page.items.map((org) => ({
        id: org.id,
        name: org.name,
        status: org.status,
        myRole: org.members.get(member.id)?.role,
        memberCount: org.members.size,
        deptCount: org.departments.length,
      })),
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call<'orgId'>>('/api/orgs/:orgId/nodes', async ({ params, query, member }) => {
    const org = orgOf(params.orgId, member.id);
    const { parentId } = query;
    // Without `parentId` the comparisons here and for the members run against undefined, which
    // gives the top level: departments without a parent and members without a department. Both
    // counts cover direct children only; people in deeper departments aren't added up.
    const departments = org.departments
      .filter((department) => department.parentId === parentId)
      .map(({ id, name }) => ({
        id,
        name,
        parentId,
        nodeType: 'dept',
        subDeptCount: org.departments.filter((one) => one.parentId === id).length,
        directHumans: [...org.members].filter(
          ([userId, one]) => one.departmentId === id && world.user(userId).memberType === 'human',
        ).length,
      }));
    const members = [...org.members]
      .filter(([, membership]) => membership.departmentId === parentId)
      .map(([userId, { title }]) => {
        const { id, name, memberType, avatar, ownerId } = world.user(userId);
        return { id, name, parentId, nodeType: 'member', memberType, avatar, title, ownerId };
      });
    // The leading 0 or 1 puts all members before all departments, across pages too. It also
    // settles every comparison between the two kinds, so a member's name is never compared with a
    // department's id. Members then go by name and id, departments by id alone.
    const page = pageOf(
      [...members, ...departments],
      ({ nodeType, name, id }) => (nodeType === 'member' ? [0, name, id] : [1, id]),
      query,
    );
    return { nodes: page.items, nextCursor: page.nextCursor };
  });

  app.get<Call<'orgId'>>('/api/orgs/:orgId/members', async ({ params, query, member }) => {
    const org = orgOf(params.orgId, member.id);
    const members = [...org.members.keys()]
      .map((id) => world.user(id))
      .filter((user) => !query.q || isMatch(query.q, user.name, user.account));
    // The rank of the initial comes first, then the name; the id keeps two people of the same name
    // in a fixed order.
    const positionOf = ({ id, name }: User) => [letterRank(initialOf(name)), name, id];
    const page = pageOf(members, positionOf, query);
    return {
      members: page.items.map(({ id, account, name, memberType, avatar }) => ({
        userId: id,
        account,
        name,
        memberType,
        avatar,
      })),
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call<'orgId'>>('/api/orgs/:orgId/join-requests', async ({ params, query, member }) => {
    const org = orgOf(params.orgId, member.id);
    if (!isAdmin(org, member.id)) throw forbidden('只有管理员可以查看加入申请');
    const page = pageOf([...org.joinRequests.values()], (one) => [one.createdAt, one.id], query);
    // The two user ids are held back from the spread and answered as cards instead. A request
    // without an initiator has no card for one.
    return {
      requests: page.items.map(({ applicantId, initiatorId, ...request }) => ({
        ...request,
        orgId: org.id,
        applicant: userCard(world.user(applicantId)),
        initiator: initiatorId && userCard(world.user(initiatorId)),
      })),
      nextCursor: page.nextCursor,
    };
  });

  // Both routes share this handler and differ just in whether the applicant is added.
  for (const answer of ['approve', 'reject'] as const) {
    app.post<Call<'orgId' | 'requestId'>>(
      `/api/orgs/:orgId/join-requests/:requestId/${answer}`,
      async ({ params, member }) => {
        const org = orgOf(params.orgId, member.id);
        if (!isAdmin(org, member.id)) throw forbidden('只有管理员可以处理加入申请');
        const request = org.joinRequests.get(params.requestId);
        if (!request) throw new ApiError(409, 'REQUEST_HANDLED', '该申请已被处理');
        // Nothing is awaited between the lookup and this removal, so of two admins answering at
        // once only the first finds the request; the other gets the 409.
        org.joinRequests.delete(request.id);
        if (answer === 'approve') {
          // The new member has no department yet and so shows up at the top level of the tree.
          org.members.set(request.applicantId, { role: 'member', title: request.title });
        }
        // Gathered from the org's current members, so the admin who answered is told as well.
        const admins = [...org.members.keys()].filter((id) => isAdmin(org, id));
        world.push(admins, 'org.updated', {
          orgId: org.id,
          orgName: org.name,
          action: 'request_handled',
        });
        return {};
      },
    );
  }
}
