interface Sources {
  /** Says nothing about users that the contacts do not know. */
  readonly contacts: { isAgentMember(userId: string): boolean | undefined };
  readonly myAgents: { readonly guideChannelIds: ReadonlySet<string> };
  readonly presence: { agentStatusOf(userId: string): unknown };
}

/** Whether the other member of a direct chat is an agent. Whoever knows best is asked first. */
export function isAgentPeer(
  { contacts, myAgents, presence }: Sources,
  channelId: string,
  userId: string,
): boolean {
  return (
    contacts.isAgentMember(userId) ??
    (myAgents.guideChannelIds.has(channelId) ||
      presence.agentStatusOf(userId) !== undefined ||
      userId.startsWith('agent_'))
  );
}
