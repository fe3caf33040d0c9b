import type { Approval } from './approval';
import { postNote } from './posting';
import { userCard } from './user';
import type { World } from './world';

/** Who answers: the person asked, or the owner of the agent that is asked for. */
export const deciderOf = (world: World, { targetId }: Approval) =>
  world.user(targetId).ownerId ?? targetId;

export const approvalsFor = (world: World, memberId: string): Approval[] =>
  [...world.approvals.values()].filter((approval) => deciderOf(world, approval) === memberId);

export function befriend(world: World, userId: string, friendId: string): void {
  const since = Date.now();
  for (const [one, other] of [
    [userId, friendId],
    [friendId, userId],
  ] as const) {
    const friends = world.friends.get(one) ?? new Map();
    world.friends.set(one, friends.set(other, { since }));
    world.push([one], 'friend.updated', {
      action: 'accepted',
      user: userCard(world.user(other)),
    });
  }
}

export function settleApproval(world: World, approval: Approval, approved: boolean): void {
  world.approvals.delete(approval.refId);
  showOnCards(world, approval.refId, approved ? 'approved' : 'rejected');
  const channel = world.channels.get(approval.channelId ?? '');
  if (!approved) {
    world.push([approval.applicantId], 'friend.updated', { action: 'rejected' });
  } else if (approval.kind === 'friend_request') {
    befriend(world, approval.applicantId, approval.targetId);
  } else if (channel) {
    const agent = world.user(approval.targetId);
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

/** The approval may also stand as a card in a chat. */
function showOnCards(world: World, refId: string, state: string): void {
  for (const channel of world.channels.values()) {
    for (const message of channel.messages) {
      if (message.cardPayload?.refId !== refId) continue;
      const version = Number(message.cardPayload.version ?? 0) + 1;
      message.cardPayload = { ...message.cardPayload, state, version };
      world.push(channel.members.keys(), 'msg.update', {
        channelId: channel.id,
        messageId: message.id,
        cardPayload: message.cardPayload,
        version,
      });
    }
  }
}
