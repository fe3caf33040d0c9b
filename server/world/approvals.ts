/*
 * Finds who has to answer a request and carries out the answer. Settling takes the request out of
 * the world, brings its cards up to date, and then either tells the applicant of the refusal,
 * makes two people friends or lets an agent join a group.
 */
import type { Approval } from './approval';
import { postNote, updateCards } from './posting';
import { userCard } from './user';
import type { World } from './world';

/** Who answers: the person asked, or the owner of the agent that is asked for. */
export const deciderOf = (world: World, { targetId }: Approval) =>
  world.user(targetId).ownerId ?? targetId;

/**
 * Computed from the owner at the time of asking, so nothing has to be kept in step.
 */
export const approvalsFor = (world: World, memberId: string): Approval[] =>
  [...world.approvals.values()].filter((approval) => deciderOf(world, approval) === memberId);

export function befriend(world: World, userId: string, friendId: string): void {
  const since = Date.now();
  // Friendship is stored once per side, and each side is told about the other.
  for (const [one, other] of [
    [userId, friendId],
    [friendId, userId],
  ] as const) {
    const friends = world.friends.get(one) ?? new Map();
    // `set` returns the map, so a new one is stored in the same step. Befriending again only
    // renews `since`.
    world.friends.set(one, friends.set(other, { since }));
    world.push([one], 'friend.updated', {
      action: 'accepted',
      user: userCard(world.user(other)),
    });
  }
}

export function settleApproval(world: World, approval: Approval, approved: boolean): void {
  world.approvals.delete(approval.refId);
  // It may also stand as a card in a chat.
  updateCards(world, ({ refId }) =>
    refId === approval.refId ? { state: approved ? 'approved' : 'rejected' } : undefined,
  );
  // A friend request without a channel looks up the empty id and finds none. An approved
  // invitation whose channel is gone changes nothing beyond its cards.
  const channel = world.channels.get(approval.channelId ?? '');
  if (!approved) {
    world.push([approval.applicantId], 'friend.updated', { action: 'rejected' });
  } else if (approval.kind === 'friend_request') {
    befriend(world, approval.applicantId, approval.targetId);
  } else if (channel) {
    const agent = world.user(approval.targetId);
    // Joins before the push, so the agent is among the receivers and a group of 4 reports 5.
    channel.join(agent.id);
    world.push(channel.members.keys(), 'channel.member.updated', {
      channelId: channel.id,
      action: 'added',
      userIds: [agent.id],
      memberCount: channel.members.size,
    });
    postNote(world, channel, agent, `${agent.name} 加入了群聊`);
  }
}
