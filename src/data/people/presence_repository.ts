import { type LateAnswer, LateAnswers } from '../../core/late_answers';
import { Emitter } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import { AgentPresenceStatus } from '../../protocol/presence';
import type {
  ClientPresenceHumanEnvelope,
  ClientPresenceUpdateEnvelope,
} from '../../protocol/server_envelopes';
import { ChannelAgentIndex } from './channel_agent_index';
import { PresenceDemand, type PresenceReads } from './presence_demand';

export interface PresenceClient {
  fetchPresenceSnapshot(
    agentIds: readonly string[],
  ): Promise<ReadonlyMap<string, AgentPresenceStatus>>;
  fetchHumanPresence(userIds: readonly string[]): Promise<ReadonlyMap<string, string>>;
}

type LateStates<State> = LateAnswer<ReadonlyMap<string, State>, State>;

/**
 * Who is there and who is at work. To ask about somebody is to follow them: their state is read
 * soon after and kept up to date. Which agents work in a channel is known of all agents, followed
 * or not.
 */
export class PresenceRepository {
  readonly changes = new Emitter();
  /** The agent or person whose state changed live. */
  readonly idChanges = new Emitter<string>();
  /** Those whose state was read together. */
  readonly batchChanges = new Emitter<ReadonlySet<string>>();
  /** Channels in which agents may have begun or ended work. */
  readonly busyChannelChanges = new Emitter<ReadonlySet<string>>();

  readonly #demand: PresenceDemand;
  readonly #humans = new Map<string, string>();
  readonly #agents = new Map<string, AgentPresenceStatus>();
  readonly #busy = new ChannelAgentIndex();
  readonly #inBackground = new ChannelAgentIndex();
  readonly #lateAgents = new LateAnswers<AgentPresenceStatus>();
  readonly #lateHumans = new LateAnswers<string>();

  constructor(client: PresenceClient, reads: PresenceReads) {
    this.#demand = new PresenceDemand({
      reads,
      load: async ({ kind, ids, isStale }) => {
        if (kind === 'agent') {
          const late = await this.#lateAgents.ask(client.fetchPresenceSnapshot(ids));
          if (!isStale()) this.#mergeAgents(ids, late);
        } else {
          const late = await this.#lateHumans.ask(client.fetchHumanPresence(ids));
          if (!isStale()) this.#mergeHumans(ids, late);
        }
      },
      // Where a forgotten agent works stays known, as of any other.
      forget: (id, kind) => (kind === 'agent' ? this.#agents : this.#humans).delete(id),
    });
  }

  agentStatusOf(agentId: string): AgentPresenceStatus | undefined {
    this.#demand.want(agentId, 'agent');
    return this.#agents.get(agentId);
  }

  /** The server's word for the state, "offline" while it is not known. */
  humanStateOf(userId: string): string {
    this.#demand.want(userId, 'human');
    return this.#humans.get(userId) ?? 'offline';
  }

  busyHereAgentsOf(channelId: string): readonly string[] {
    return this.#busy.agentsIn(channelId);
  }

  /** Agents whose background work belongs to the channel. */
  bgHereAgentsOf(channelId: string): readonly string[] {
    return this.#inBackground.agentsIn(channelId);
  }

  applyAgent(envelope: ClientPresenceUpdateEnvelope): void {
    const { agentId } = envelope;
    if (!agentId) return;
    const status = AgentPresenceStatus.fromJson(envelope);
    const channels = this.#place(agentId, status);
    const tracked = this.#demand.isTracked(agentId, 'agent');
    if (tracked) {
      this.#agents.set(agentId, status);
      this.#lateAgents.note(agentId, () => status);
    }
    this.#tellChannels(channels);
    if (tracked) this.#tellId(agentId);
  }

  applyHuman({ userId, state }: ClientPresenceHumanEnvelope): void {
    if (!this.#demand.isTracked(userId, 'human')) return;
    this.#humans.set(userId, state);
    this.#lateHumans.note(userId, () => state);
    this.#tellId(userId);
  }

  /** Reads again what screens look at; resolves when that is done. */
  onConnected(): Promise<void> {
    // Of agents that nobody follows, the end of their work may have been missed.
    const channels = new Set(
      [...this.#busy.agents, ...this.#inBackground.agents].flatMap((id) =>
        this.#agents.has(id) ? [] : [...this.#place(id, undefined)],
      ),
    );
    this.#tellChannels(channels);
    return this.#demand.onConnected();
  }

  onDisconnected(): void {
    this.#demand.onDisconnected();
  }

  setBackground(background: boolean): void {
    this.#demand.setBackground(background);
  }

  clearOnLogout(): void {
    this.#demand.clear();
    this.#humans.clear();
    this.#agents.clear();
    this.#busy.clear();
    this.#inBackground.clear();
  }

  /** An id that the answer leaves out has no state any more. */
  #mergeAgents(ids: readonly string[], { answer, since }: LateStates<AgentPresenceStatus>): void {
    const changed = new Set<string>();
    const channels = new Set<string>();
    for (const id of ids) {
      const status = since.rowOf(id, answer.get(id));
      if (!status && !this.#agents.has(id)) continue;
      for (const channelId of this.#place(id, status)) channels.add(channelId);
      if (status) this.#agents.set(id, status);
      else this.#agents.delete(id);
      changed.add(id);
    }
    this.#tellChannels(channels);
    this.#tellBatch(changed);
  }

  #mergeHumans(ids: readonly string[], { answer, since }: LateStates<string>): void {
    const changed = new Set<string>();
    for (const id of ids) {
      const state = since.rowOf(id, answer.get(id));
      if (state === this.#humans.get(id)) continue;
      if (state === undefined) this.#humans.delete(id);
      else this.#humans.set(id, state);
      changed.add(id);
    }
    this.#tellBatch(changed);
  }

  /** Files the agent under its channels; returns those where that may show. */
  #place(agentId: string, status: AgentPresenceStatus | undefined): ReadonlySet<string> {
    const busy = busyChannelsOf(status);
    const background = backgroundChannelsOf(status);
    const wasBusy = this.#busy.place(agentId, busy);
    const wasInBackground = this.#inBackground.place(agentId, background);
    const sameBackground =
      sameValue(wasInBackground, background) &&
      sameValue(this.#agents.get(agentId)?.backgroundWork, status?.backgroundWork);
    return new Set([
      ...wasBusy,
      ...busy,
      ...(sameBackground ? [] : [...wasInBackground, ...background]),
    ]);
  }

  #tellId(id: string): void {
    this.changes.emit();
    this.idChanges.emit(id);
  }

  #tellBatch(ids: ReadonlySet<string>): void {
    if (ids.size === 0) return;
    this.batchChanges.emit(ids);
    this.changes.emit();
  }

  #tellChannels(channelIds: ReadonlySet<string>): void {
    if (channelIds.size > 0) this.busyChannelChanges.emit(channelIds);
  }
}

function isAway(status: AgentPresenceStatus): boolean {
  return status.state === 'offline' || status.state === 'disabled';
}

function busyChannelsOf(status: AgentPresenceStatus | undefined): readonly string[] {
  return !status || isAway(status) ? [] : [...new Set(status.busyChannelIds)];
}

function backgroundChannelsOf(status: AgentPresenceStatus | undefined): readonly string[] {
  if (!status || isAway(status)) return [];
  return [...new Set(status.backgroundWork?.map((work) => work.channelId))];
}
