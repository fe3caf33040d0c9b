/*
 * Opens the WebSocket route and runs one link for each connection. A link starts without a member;
 * an identify frame with a fitting token sets it, and from then on frames are handed by kind to
 * sending, read marks, session and memory commands or device registration. Closing undoes what the
 * link entered in the shared sets of sockets and watches. The faults object can refuse, delay or
 * ignore at several points along this path.
 */
import websocket from '@fastify/websocket';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type RawData, WebSocket } from 'ws';
import type { ServerContext } from '../api/context';
import { type Body, intOf, mapOf, textOf } from '../core/request_values';
import type { Faults } from '../faults';
import { setOnline } from '../world/presence';
import type { User } from '../world/user';
import type { AgentDesk } from './agent_desk';
import { runMemoryCommand } from './memory_commands';
import { sendMessage } from './sending';
import { runSessionCommand, type Watches } from './session_commands';

export interface LiveContext extends ServerContext {
  readonly faults: Faults;
  readonly desk: AgentDesk;
  readonly watches: Watches;
}

/** The live link: each socket first says whose it is, then speaks for that member. */
export async function socketCalls(app: FastifyInstance, live: LiveContext): Promise<void> {
  const { faults } = live;
  // The plugin has to be registered before the route is declared, or the route would not be
  // treated as a WebSocket one.
  await app.register(websocket);
  // Runs before the upgrade, so a refused client gets a plain 503 and no socket comes into being.
  const turnAway = async (_request: FastifyRequest, reply: FastifyReply) => {
    if (faults.refuseSockets) await reply.code(503).send();
  };
  app.get('/ws/client', { websocket: true, preValidation: turnAway }, (socket) => {
    new Link(socket, live);
  });
}

class Link {
  private member: User | undefined;

  constructor(
    private readonly socket: WebSocket,
    private readonly live: LiveContext,
  ) {
    const { faults } = live;
    faults.sockets.add(socket);
    socket.on('message', (data) => {
      if (faults.frameDelayMs === 0) this.onFrame(data);
      else setTimeout(() => this.onFrame(data), faults.frameDelayMs).unref();
    });
    // An error event without a listener would be thrown by Node. Terminating leads on to close,
    // where the cleaning up is done.
    socket.on('error', () => socket.terminate());
    socket.on('close', () => this.onClose());
  }

  private onFrame(data: RawData): void {
    const frame = parse(data);
    const kind = textOf(frame.kind);
    if (kind === 'identify') void this.identify(frame);
    else if (this.member) this.handle(kind, frame, this.member);
  }

  /** Until it is done, nothing else is heard. */
  private async identify(frame: Body): Promise<void> {
    const { world, signIn, sockets, faults } = this.live;
    if (faults.ignoreIdentify) return;
    await faults.lookUpToken();
    // The socket may have closed during the lookup. Its close handler has then already run, and
    // adding the socket now would leave it registered with nobody to remove it.
    if (this.socket.readyState !== WebSocket.OPEN) return;
    const memberId = textOf(frame.memberId);
    const token = textOf(frame.token);
    // An injected refusal goes first. Otherwise the token has to belong to the very member the
    // frame names; a valid token of somebody else is refused.
    const refusal =
      faults.refuseIdentify ??
      (signIn.memberOf(token) === memberId
        ? undefined
        : { code: 'AUTH_TOKEN_INVALID', error: '登录已失效，请重新登录' });
    if (refusal) {
      sockets.reply(this.socket, 'identify.ack', { ok: false, ...refusal });
      return;
    }
    const member = world.user(memberId);
    this.member = member;
    // The socket is registered and the ack sent before the member is set online, so the client
    // hears who it is ahead of what setOnline brings about.
    sockets.add(memberId, this.socket, token);
    const { id, name, memberType, avatar, title } = member;
    sockets.reply(this.socket, 'identify.ack', {
      ok: true,
      member: { id, name, nodeType: 'member', memberType, avatar, title, children: [] },
    });
    setOnline(world, member, true);
  }

  private handle(kind: string, frame: Body, member: User): void {
    if (kind === 'msg.send') sendMessage(this.live, member, frame);
    else if (kind === 'read.mark') this.markRead(frame, member);
    else if (kind === 'session.cmd') runSessionCommand(this.live, this.socket, member, frame);
    else if (kind === 'memory.cmd') runMemoryCommand(this.live, this.socket, member, frame);
    else if (kind === 'client.state') this.noteState(frame, member);
  }

  private markRead(frame: Body, member: User): void {
    const { world } = this.live;
    const channelId = textOf(frame.channelId);
    const channel = world.channels.get(channelId);
    // A mark for an unknown channel or from a non-member is dropped without an answer.
    if (!channel?.members.has(member.id)) return;
    channel.markRead(member.id, intOf(frame.lastReadTs) ?? 0);
    world.push([member.id], 'channel.patch', { channelId, unreadDirty: true }, this.socket);
  }

  private noteState(frame: Body, member: User): void {
    const registrationId = textOf(frame.registrationId);
    const devices = this.live.world.accounts.get(member.id)?.pushDevices;
    // A device already known keeps its entry; an empty id is ignored.
    if (registrationId && !devices?.has(registrationId)) devices?.set(registrationId, 'android');
  }

  private onClose(): void {
    const { world, sockets, faults, watches } = this.live;
    faults.sockets.delete(this.socket);
    watches.endAllOf(this.socket);
    // A link that never identified has no presence to undo, but its fault entry and watches are
    // cleared above all the same.
    if (!this.member) return;
    sockets.remove(this.member.id, this.socket);
    // Asked after the removal, so just the other sockets count: with two open, closing one leaves
    // the member online.
    if (!sockets.isOnline(this.member.id)) setOnline(world, this.member, false);
  }
}

/**
 * Broken JSON becomes an empty frame, whose kind matches no handler, so it is passed over and the
 * link stays open.
 */
function parse(data: RawData): Body {
  try {
    return mapOf(JSON.parse(data.toString()));
  } catch {
    return {};
  }
}
