import type { WebSocket } from 'ws';
import type { Push } from '../world/world';

/** The sockets of members who have identified themselves. */
export class Sockets {
  /** Each with the token that it was opened with. */
  private readonly byMember = new Map<string, Map<WebSocket, string>>();

  /** How frames go out: tests hold them back or make them late. */
  constructor(
    private readonly sendFrame: (socket: WebSocket, kind: string, frame: string) => void,
  ) {}

  add(memberId: string, socket: WebSocket, token: string): void {
    const sockets = this.byMember.get(memberId) ?? new Map();
    this.byMember.set(memberId, sockets.set(socket, token));
  }

  remove(memberId: string, socket: WebSocket): void {
    this.byMember.get(memberId)?.delete(socket);
  }

  /** A device that changes the password tells the member so before it signs out by itself. */
  closeOthers(memberId: string, own: string): void {
    for (const [socket, token] of this.byMember.get(memberId) ?? []) {
      if (token !== own) socket.close();
    }
  }

  isOnline(memberId: string): boolean {
    return (this.byMember.get(memberId)?.size ?? 0) > 0;
  }

  readonly push: Push = (userIds, kind, fields, except) => {
    let frame: string | undefined;
    for (const userId of userIds) {
      for (const socket of this.byMember.get(userId)?.keys() ?? []) {
        if (socket === except) continue;
        frame ??= encode(kind, fields);
        this.sendFrame(socket, kind, frame);
      }
    }
  };

  reply(socket: WebSocket, kind: string, fields: Readonly<Record<string, unknown>>): void {
    this.sendFrame(socket, kind, encode(kind, fields));
  }
}

const encode = (kind: string, fields: Readonly<Record<string, unknown>>) =>
  JSON.stringify({ kind, ts: Date.now(), ...fields });
