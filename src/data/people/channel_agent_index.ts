/** Which agents are at work in which channels, to be asked from the channel's side. */
export class ChannelAgentIndex {
  readonly #channelsOf = new Map<string, readonly string[]>();
  readonly #agentsIn = new Map<string, Set<string>>();

  /** Moves the agent to these channels and returns those that it was in. */
  place(agentId: string, channelIds: readonly string[]): readonly string[] {
    const old = this.#channelsOf.get(agentId) ?? [];
    for (const id of old) {
      const agents = this.#agentsIn.get(id);
      agents?.delete(agentId);
      if (agents?.size === 0) this.#agentsIn.delete(id);
    }
    for (const id of channelIds) {
      const agents = this.#agentsIn.get(id) ?? new Set();
      this.#agentsIn.set(id, agents.add(agentId));
    }
    if (channelIds.length > 0) this.#channelsOf.set(agentId, channelIds);
    else this.#channelsOf.delete(agentId);
    return old;
  }

  /** In the order of their ids. */
  agentsIn(channelId: string): string[] {
    return [...(this.#agentsIn.get(channelId) ?? [])].sort();
  }

  /** Every agent that is at work somewhere. */
  get agents(): readonly string[] {
    return [...this.#channelsOf.keys()];
  }

  clear(): void {
    this.#channelsOf.clear();
    this.#agentsIn.clear();
  }
}
