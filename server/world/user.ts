/** A member of the service: a person or an agent. */
export interface User {
  readonly id: string;
  readonly account: string;
  readonly memberType: 'human' | 'agent';
  name: string;
  avatar?: string;
  title?: string;
  signature?: string;
  /** The person an agent belongs to. */
  readonly ownerId?: string;
  deactivated?: boolean;
  /** People only; an agent's presence follows from its host and its work. */
  online?: boolean;
}

/** A member as lists and sign-in show it; the remark is the viewer's own name for it. */
export function userCard(user: User, remark?: string) {
  return {
    id: user.id,
    account: user.account,
    name: user.name,
    memberType: user.memberType,
    avatar: user.avatar,
    title: user.title,
    ownerId: user.ownerId,
    remark,
    deactivated: user.deactivated,
  };
}
