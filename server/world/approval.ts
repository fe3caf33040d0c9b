/** A friend request, or an invitation of an agent into a group, that waits for somebody's answer. */
export interface Approval {
  readonly refId: string;
  readonly kind: 'friend_request' | 'group_invite';
  readonly applicantId: string;
  /** Whom it is about: a person, or an agent whose owner answers. */
  readonly targetId: string;
  readonly channelId?: string;
  readonly createdAt: number;
}
