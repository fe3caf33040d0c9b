/*
 * Answers what members ask about an agent's work and passes the steps of that work on to those who
 * follow it. A command is first checked against the agent's state, then against the member's right
 * to the conversation, and then goes to the watches or to the desk. Watches is the shared meeting
 * point: commands add and remove followers, whoever produces steps calls tell, and a closing
 * socket takes its watches with it.
 */
import type { WebSocket } from 'ws';
import { type Body, textOf } from '../core/request_values';
import { taskSession } from '../projects/task_rules';
import { agentPresence, type WorkSession } from '../world/presence';
import type { User } from '../world/user';
import type { LiveContext } from './socket_calls';
import type { Sockets } from './sockets';

/**
 * The request id is kept because every event goes out under the id of the request that began the
 * watch.
 */
interface Watch {
  readonly socket: WebSocket;
  readonly requestId: string;
  readonly agentId: string;
  readonly channelId: string;
}

/** A step of an agent's work as its watchers see it. */
export interface WorkEvent {
  readonly type: string;
  readonly detail?: string;
  readonly tool?: Readonly<Record<string, unknown>>;
}

const MOST_KEPT = 60;

/** Which sockets follow which work sessions. */
export class Watches {
  private watches: Watch[] = [];
  /** The latest steps of the work on each task, which its watchers hear first. */
  private readonly past = new Map<string, object[]>();

  constructor(private readonly sockets: Sockets) {}

  /**
   * Adding the watch and replaying the past happen in one synchronous run, so no new step can slip
   * in between or be missed.
   */
  begin(watch: Watch): void {
    this.watches.push(watch);
    for (const event of this.past.get(watch.channelId) ?? []) this.send(watch, event);
  }

  end(socket: WebSocket, agentId: string, channelId: string): void {
    // A watch stays if any of the three differs, so it goes when all match, whatever request began
    // it.
    this.watches = this.watches.filter(
      (watch) =>
        watch.socket !== socket || watch.agentId !== agentId || watch.channelId !== channelId,
    );
  }

  endAllOf(socket: WebSocket): void {
    this.watches = this.watches.filter((watch) => watch.socket !== socket);
  }

  isWatched({ agentId, channelId }: Pick<WorkSession, 'agentId' | 'channelId'>): boolean {
    return this.watches.some((watch) => watch.agentId === agentId && watch.channelId === channelId);
  }

  tell({ agentId, channelId, projectId }: WorkSession, event: WorkEvent): void {
    const told = { ts: Date.now(), channelId, projectId, ...event };
    if (channelId.startsWith('project:')) {
      // Just project work is remembered, up to 60 steps for each channel id: the 61st pushes out
      // the first.
      this.past.set(channelId, [...(this.past.get(channelId) ?? []), told].slice(-MOST_KEPT));
    }
    for (const watch of this.watches) {
      if (watch.agentId === agentId && watch.channelId === channelId) this.send(watch, told);
    }
  }

  private send({ socket, requestId, agentId }: Watch, event: object): void {
    this.sockets.reply(socket, 'session.event', { requestId, agentId, event });
  }
}

/** "session.cmd": what a member asks of an agent's work; always answered by a "session.result". */
export function runSessionCommand(
  live: LiveContext,
  socket: WebSocket,
  member: User,
  frame: Body,
): void {
  const { world, sockets, watches, desk } = live;
  const requestId = textOf(frame.requestId);
  const agentId = textOf(frame.agentId);
  const channelId = textOf(frame.channelId);
  const answer = (fields: Readonly<Record<string, unknown>>) =>
    sockets.reply(socket, 'session.result', { requestId, ...fields });

  const isOwner = world.users.get(agentId)?.ownerId === member.id;
  // Takes the place as an argument because the list tests every session's own channel, whereas the
  // other actions test the one named in the frame.
  const mayFollow = (placeId: string) => isOwner || world.isIn(placeId, member.id);
  const refusal = refusalOf(live, agentId);
  if (refusal) {
    answer({ ok: false, ...refusal });
    return;
  }
  if (frame.action === 'list') {
    const chats = world.sessions.filter((session) => session.agentId === agentId);
    const tasks = [...world.tasks.values()].filter((task) => task.assigneeId === agentId);
    // A task without a session becomes an empty list, which flatMap leaves out.
    const all = [...chats, ...tasks.flatMap((task) => taskSession(task) ?? [])];
    const sessions = all.filter((session) => mayFollow(session.channelId));
    answer({ ok: true, sessions: sessions.map((session) => snapshotOf(live, session)) });
    return;
  }
  // Comes after the list, which needs no channel in the frame and leaves out what the member may
  // not follow instead of refusing.
  if (!mayFollow(channelId)) {
    answer({ ok: false, code: 'FORBIDDEN', error: '你不在这个会话里' });
    return;
  }
  if (frame.action === 'unwatch') watches.end(socket, agentId, channelId);
  // The order matters to the client: an ended watch is gone before the answer, and a new one
  // begins after it, so the result arrives ahead of the replayed steps.
  answer({ ok: true });
  if (frame.action === 'watch') watches.begin({ socket, requestId, agentId, channelId });
  if (frame.action === 'stop') desk.stop(agentId, channelId, member);
  if (frame.action === 'reset') desk.reset(agentId, channelId, member);
}

/**
 * Deactivation is told before presence, so such an agent is not reported as merely offline. A
 * disabled agent, by contrast, gets the same answer as an offline one.
 */
function refusalOf({ world }: LiveContext, agentId: string) {
  if (world.users.get(agentId)?.deactivated) {
    return { code: 'AGENT_DEACTIVATED', error: '该 Agent 已注销' };
  }
  const { state } = agentPresence(world, agentId);
  return state === 'offline' || state === 'disabled'
    ? { code: 'AGENT_OFFLINE', error: 'Agent 不在线' }
    : undefined;
}

const snapshotOf = ({ world }: LiveContext, session: WorkSession) => ({
  ...session,
  channelName: world.channels.get(session.channelId)?.name,
  projectName: session.projectId && world.projects.get(session.projectId)?.name,
});
