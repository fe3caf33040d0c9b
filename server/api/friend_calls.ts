/*
 * Serves a member's friends, the requests to become one, and the approvals that wait for the
 * member. A friend is placed by the name the member sees, which is the remark if there is one, so
 * listing, letter filter and letter index all go through `nameFor`. A new request ends at once in
 * a friendship or waits in `world.approvals` until the member named by `deciderOf` approves or
 * rejects it.
 */
import type { FastifyInstance } from 'fastify';
import { ApiError, notFound } from '../core/api_error';
import { type Page, pageOf } from '../core/page';
import { type Call, type Query, textOf } from '../core/request_values';
import { approvalsFor, befriend, deciderOf, settleApproval } from '../world/approvals';
import { showRow } from '../world/channel_summary';
import { findDirectChannel } from '../world/channels';
import { initialOf, letterRank } from '../world/initial';
import { isMatch } from '../world/search';
import { type User, userCard } from '../world/user';
import type { ServerContext } from './context';

export function friendCalls(app: FastifyInstance, { world }: ServerContext): void {
  const remarkOf = (memberId: string, friendId: string) =>
    world.friends.get(memberId)?.get(friendId)?.remark;
  // `||` and not `??`, so that an empty remark also falls back to the user's own name.
  const nameFor = (memberId: string, user: User) => remarkOf(memberId, user.id) || user.name;
  const letterOf = (memberId: string, user: User) => initialOf(nameFor(memberId, user));
  // A member without an entry in `world.friends` has an empty list.
  const friendsOf = (memberId: string) =>
    [...(world.friends.get(memberId)?.keys() ?? [])].map((id) => world.user(id));

  function friendsPage(memberId: string, query: Query): Page<User> {
    // The letter is compared with the name as shown, but the search also covers the user's own
    // name and account, so a friend with a remark can still be found by either.
    const friends = friendsOf(memberId).filter(
      (user) =>
        (!query.letter || letterOf(memberId, user) === query.letter) &&
        (!query.q || isMatch(query.q, user.name, user.account, remarkOf(memberId, user.id))),
    );
    // Letter first, then name; the id gives two friends of the same name a fixed order, which
    // paging needs.
    const positionOf = (user: User) => {
      const name = nameFor(memberId, user);
      return [letterRank(initialOf(name)), name, user.id];
    };
    return pageOf(friends, positionOf, query);
  }

  app.get<Call>('/api/friends', async ({ query, member }) => {
    const page = friendsPage(member.id, query);
    return {
      friends: page.items.map((user) => userCard(user, remarkOf(member.id, user.id))),
      nextCursor: page.nextCursor,
    };
  });

  app.get('/api/friends/index', async ({ member }) => {
    const counts = new Map<string, number>();
    // Counts with the same `letterOf` that filters the list, so a group's number matches what its
    // letter returns. Two friends under L and one under W give L 2 and W 1; letters without
    // friends are absent.
    for (const user of friendsOf(member.id)) {
      const letter = letterOf(member.id, user);
      counts.set(letter, (counts.get(letter) ?? 0) + 1);
    }
    const groups = [...counts].sort(([a], [b]) => letterRank(a) - letterRank(b));
    return { groups: groups.map(([letter, n]) => ({ letter, n })) };
  });

  app.post<Call<'friendId'>>('/api/friends/:friendId/remark', async ({ params, body, member }) => {
    const friendship = world.friends.get(member.id)?.get(params.friendId);
    if (!friendship) throw notFound('好友');
    // A blank remark is stored as undefined, which removes it and brings the user's own name back.
    friendship.remark = textOf(body.remark).trim() || undefined;
    // The member's other devices read the friend and the chat's name again.
    world.push([member.id], 'friend.updated', {
      action: 'accepted',
      user: userCard(world.user(params.friendId), friendship.remark),
    });
    const chat = findDirectChannel(world, member.id, params.friendId);
    if (chat) showRow(world, chat, member.id);
    return { remark: friendship.remark };
  });

  app.delete<Call<'friendId'>>('/api/friends/:friendId', async ({ params, member }) => {
    const { friendId } = params;
    // Friendship is kept once for each side, so both entries go, and with them both remarks.
    // Nothing fails if the two were not friends, and the event is sent all the same.
    world.friends.get(member.id)?.delete(friendId);
    world.friends.get(friendId)?.delete(member.id);
    world.push([member.id, friendId], 'friend.updated', { action: 'removed' });
    return {};
  });

  app.post<Call>('/api/friend-requests', async ({ body, member }) => {
    const target = world.users.get(textOf(body.toUserId));
    // An unknown user, a deactivated one and the member themselves share one error.
    if (!target || target.deactivated || target.id === member.id) {
      throw new ApiError(400, 'FRIEND_TARGET_INVALID', '对方不能被添加为好友');
    }
    if (world.friends.get(member.id)?.has(target.id)) {
      throw new ApiError(409, 'ALREADY_FRIENDS', '你们已经是好友了');
    }
    // Narrowed to friend requests, so that an approval of another kind between the same two does
    // not count as a duplicate.
    const waiting = [...world.approvals.values()].filter((one) => one.kind === 'friend_request');
    if (waiting.some((one) => one.applicantId === member.id && one.targetId === target.id)) {
      throw new ApiError(409, 'DUPLICATE_PENDING', '已发送过申请，等待对方通过');
    }
    // Requests that cross settle each other: if B has asked A and A now asks B, B's request is
    // removed and the two become friends without an approval.
    const opposite = waiting.find(
      (one) => one.applicantId === target.id && one.targetId === member.id,
    );
    if (opposite) world.approvals.delete(opposite.refId);
    // A target owned by the member is accepted at once too, with no request to delete.
    if (opposite || target.ownerId === member.id) {
      befriend(world, member.id, target.id);
      return { autoAccepted: true };
    }
    const approval = {
      refId: world.ids.next('fr'),
      kind: 'friend_request' as const,
      applicantId: member.id,
      targetId: target.id,
      createdAt: Date.now(),
    };
    world.approvals.set(approval.refId, approval);
    // Sent to whoever may decide, the same member whom `settle` will accept an answer from.
    world.push([deciderOf(world, approval)], 'friend.updated', {
      action: 'requested',
      user: userCard(member),
    });
    return { autoAccepted: false };
  });

  app.get<Call>('/api/approvals/pending', async ({ query, member }) => {
    const waiting = approvalsFor(world, member.id);
    const page = pageOf(waiting, (one) => [-one.createdAt, one.refId], query);
    return {
      approvals: page.items.map((approval) => {
        const { refId, kind, applicantId, targetId, channelId, createdAt } = approval;
        // Used for `targetAgent`, which appears when the request is aimed at somebody other than
        // the viewer; spreading `false` adds no key.
        const { id, name, avatar, account } = world.user(targetId);
        return {
          kind,
          refId,
          createdAt,
          channelId,
          channelName: channelId && world.channels.get(channelId)?.name,
          applicant: userCard(world.user(applicantId), remarkOf(member.id, applicantId)),
          ...(targetId !== member.id && { targetAgent: { id, name, avatar, account } }),
        };
      }),
      nextCursor: page.nextCursor,
    };
  });

  // Registers four routes, an approving and a rejecting one under each of two paths. Both paths
  // share `settle`, which looks the approval up by its id and does not compare its kind with the
  // path.
  for (const answer of ['approve', 'reject'] as const) {
    const settle = async (refId: string, memberId: string) => {
      const approval = world.approvals.get(refId);
      // An approval that is gone and one that another member decides give the same conflict, so a
      // second click ends here as well.
      if (!approval || deciderOf(world, approval) !== memberId) {
        throw new ApiError(409, 'REQUEST_HANDLED', '该申请已被处理');
      }
      settleApproval(world, approval, answer === 'approve');
      return {};
    };
    app.post<Call<'refId'>>(`/api/friend-requests/:refId/${answer}`, ({ params, member }) =>
      settle(params.refId, member.id),
    );
    app.post<Call<'refId'>>(`/api/agents/approvals/:refId/${answer}`, ({ params, member }) =>
      settle(params.refId, member.id),
    );
  }
}
