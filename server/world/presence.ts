/*
 * Works out who is reachable and what agents are busy with, and tells those who know them. A
 * person's state is a stored flag that setOnline changes. An agent's state is computed on every
 * call from its record, its host device and its sessions, so whoever changes one of these has to
 * call tellAgentPresence for others to hear of it.
 */
import type { User } from './user';
import type { World } from './world';

/** An agent's work in one conversation, or on one project task under its pseudo channel id. */
export interface WorkSession {
  readonly agentId: string;
  readonly channelId: string;
  readonly projectId?: string;
  state: 'standby' | 'executing';
  currentAction?: string;
  lastActiveTs: number;
  turnCount: number;
}

/** Work that an agent has left running beside its conversations. */
export interface BackgroundWork {
  readonly agentId: string;
  readonly channelId: string;
  readonly kind: string;
  readonly count: number;
  readonly startedAt: number;
}

export function isOnline(world: World, user: User): boolean {
  if (user.memberType === 'human') return user.online ?? false;
  // An executing agent is online too; offline and disabled ones are not.
  return ['online', 'executing'].includes(agentPresence(world, user.id).state);
}

export function agentPresence(world: World, agentId: string) {
  const sessions = world.sessions.filter((session) => session.agentId === agentId);
  const busy = sessions.filter((session) => session.state === 'executing');
  const background = world.backgroundWork.filter((work) => work.agentId === agentId);
  const state = stateOf(world, agentId, busy.length > 0);
  // The short form drops sessions and background work, so an agent whose host went away is not
  // shown as busy even if a session still says executing.
  if (state === 'offline' || state === 'disabled') return { agentId, state, anyBusy: false };
  // Counts are summed by kind: two works of one kind with counts 2 and 3 give a single total of 5,
  // while backgroundWork still lists both.
  return {
    agentId,
    state,
    detail: busy[0]?.currentAction,
    anyBusy: busy.length > 0,
    busyChannelIds: busy.map((session) => session.channelId),
    backgroundTotals: [...new Set(background.map((work) => work.kind))].map((kind) => ({
      kind,
      count: background
        .filter((work) => work.kind === kind)
        .reduce((total, work) => total + work.count, 0),
    })),
    backgroundWork: background.map(({ channelId, kind, count, startedAt }) => ({
      channelId,
      kind,
      count,
      startedAt,
    })),
  };
}

/**
 * The order of the checks decides: deleted or disabled outranks the host, and the host outranks
 * any running session.
 */
function stateOf(world: World, agentId: string, busy: boolean): string {
  const agent = world.agents.get(agentId);
  if (!agent || agent.status === 'deleted') return 'offline';
  if (agent.status === 'disabled') return 'disabled';
  if (!world.devices.get(agent.hostDeviceId ?? '')?.online) return 'offline';
  return busy ? 'executing' : 'online';
}

export const tellAgentPresence = (world: World, agentId: string) =>
  world.push(acquaintancesOf(world, agentId), 'presence.update', agentPresence(world, agentId));

export function setOnline(world: World, user: User, online: boolean): void {
  // A repeated state pushes nothing. A flag that was not set yet differs from false, so the first
  // switch to offline is announced.
  if (user.online === online) return;
  user.online = online;
  world.push(acquaintancesOf(world, user.id), 'presence.human', {
    userId: user.id,
    state: online ? 'online' : 'offline',
  });
}

/** Everybody who shares a conversation with a member or has it as a friend. */
export function acquaintancesOf(world: World, userId: string): Set<string> {
  // Without any friends this starts as an empty set. The member itself joins the result as soon as
  // it is in some channel, so its own devices are told as well.
  const known = new Set(world.friends.get(userId)?.keys());
  for (const channel of world.channels.values()) {
    if (channel.members.has(userId)) for (const id of channel.members.keys()) known.add(id);
  }
  return known;
}
