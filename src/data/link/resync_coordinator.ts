interface ResyncSetup {
  /** Tries again what could not be read. */
  reads: { read(read: () => Promise<unknown>): Promise<void> };
  currentMemberId(): string | undefined;
  myAgents: { readonly ids: Iterable<string> };
  channels: { markChannelsSyncSettled(): void };
  channelWindow: {
    /** Rows that must stay loaded. */
    keepIds?: () => ReadonlySet<string>;
    loadFirst(): Promise<unknown>;
    abandon(): void;
    ensureGuides(): void;
  };
  channelMembers: { refreshOpenSettings(): void };
  messages: {
    invalidateHistory(): void;
    /** Loads the newest messages of a chat. */
    refetchHistory(channelId: string): Promise<unknown>;
  };
  sessions: {
    /** Another device may have chosen another session of the chat. */
    followServer(channelId: string): Promise<unknown>;
  };
  presence: {
    onConnected(): Promise<unknown>;
    /** Also asks the server to keep the agent's presence up to date. */
    agentStatusOf(agentId: string): unknown;
  };
  notifyPrefs: { refresh(): Promise<unknown> };
  friends: {
    refreshBadges(): Promise<unknown>;
    refreshLists(): Promise<unknown>;
  };
  orgApprovals: {
    reload(): Promise<unknown>;
    refreshOpenPending(): Promise<unknown>;
  };
  projects: { handleConnectionState(): void };
  /** Reads the member's own agents; what arrives when `isStale` says so is dropped. */
  loadMyAgents(isStale: () => boolean): Promise<unknown>;
  mediaTickets: { readonly isFresh: boolean; refreshNow(): Promise<unknown> };
  retryAttachments(): void;
}

/**
 * Reads again what may have changed while the link was down. Each round makes the earlier ones
 * stale: these stop at their next step. Nothing here fails; what could not be read stays as it was
 * until a later try succeeds.
 */
export class ResyncCoordinator {
  /** Set by the open chat: the id of its channel. */
  activeChannelSource: (() => string | undefined) | undefined;
  /** Called once a reconnect, with the channel of the open chat. */
  onReconnected: ((openChannelId: string | undefined) => void) | undefined;

  readonly #setup: ResyncSetup;
  #round = 0;

  constructor(setup: ResyncSetup) {
    this.#setup = setup;
    setup.channelWindow.keepIds = () => new Set(this.openChannelId ? [this.openChannelId] : []);
  }

  get openChannelId(): string | undefined {
    return this.activeChannelSource?.() || undefined;
  }

  /** The first round of a sign-in: only a chat that was opened before the link can be out of date. */
  async runFirstConnect(): Promise<void> {
    const isStale = this.#newRound();
    await Promise.all([
      this.#syncLists(isStale, false),
      this.syncMessages(),
      // There is no ticket yet after a start without a network.
      !this.#setup.mediaTickets.isFresh && this.#syncMedia(isStale),
    ]);
  }

  async runReconnect(): Promise<void> {
    const isStale = this.#newRound();
    await Promise.all([
      this.syncMessages(),
      this.#syncMedia(isStale),
      this.#syncLists(isStale, true),
    ]);
  }

  async syncMessages(): Promise<void> {
    const { messages, sessions, reads } = this.#setup;
    messages.invalidateHistory();
    const channelId = this.openChannelId;
    if (!channelId) return;
    const reading = reads.read(async () => {
      // A chat that is opened later reads its messages itself.
      if (channelId === this.openChannelId) await messages.refetchHistory(channelId);
    });
    await Promise.all([reading, sessions.followServer(channelId)]);
  }

  /** After a change of agents or devices. */
  refreshMyAgents(): Promise<void> {
    const round = this.#round;
    return this.#syncMyAgents(() => round !== this.#round);
  }

  abandonRound(): void {
    this.#round += 1;
    this.#setup.channelWindow.abandon();
  }

  #newRound(): () => boolean {
    const round = ++this.#round;
    return () => round !== this.#round;
  }

  async #syncLists(isStale: () => boolean, reconnect: boolean): Promise<void> {
    const { presence, notifyPrefs, projects, channelMembers, friends } = this.#setup;
    const started = [
      this.#syncChannels(isStale),
      this.#read(isStale, () => presence.onConnected()),
      this.#read(isStale, () => notifyPrefs.refresh()),
    ];
    projects.handleConnectionState();
    await Promise.all([...started, this.#syncMyAgents(isStale)]);
    if (isStale()) return;
    if (reconnect) this.onReconnected?.(this.openChannelId);
    channelMembers.refreshOpenSettings();
    await Promise.all([
      this.#read(isStale, () => friends.refreshBadges()),
      this.#syncOrgApprovals(isStale),
    ]);
    await this.#read(isStale, () => friends.refreshLists());
  }

  #syncChannels(isStale: () => boolean): Promise<void> {
    const { currentMemberId, channels, channelWindow } = this.#setup;
    return this.#read(isStale, async () => {
      if (!currentMemberId()) return;
      try {
        await channelWindow.loadFirst();
      } catch (error) {
        // The list must not look as if it were still loading.
        if (!isStale()) channels.markChannelsSyncSettled();
        throw error;
      }
    });
  }

  #syncMyAgents(isStale: () => boolean): Promise<void> {
    const { loadMyAgents, channelWindow, myAgents, presence } = this.#setup;
    return this.#read(isStale, async () => {
      await loadMyAgents(isStale);
      if (isStale()) return;
      channelWindow.ensureGuides();
      for (const agentId of myAgents.ids) presence.agentStatusOf(agentId);
    });
  }

  async #syncOrgApprovals(isStale: () => boolean): Promise<void> {
    const { orgApprovals } = this.#setup;
    await this.#read(isStale, () => orgApprovals.reload());
    await this.#read(isStale, () => orgApprovals.refreshOpenPending());
  }

  /** Downloads that failed for want of a valid ticket are worth another try. */
  async #syncMedia(isStale: () => boolean): Promise<void> {
    await this.#read(isStale, () => this.#setup.mediaTickets.refreshNow());
    if (!isStale()) this.#setup.retryAttachments();
  }

  #read(isStale: () => boolean, read: () => Promise<unknown>): Promise<void> {
    return this.#setup.reads.read(async () => {
      if (!isStale()) await read();
    });
  }
}
