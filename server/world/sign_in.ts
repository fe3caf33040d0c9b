import { randomBytes } from 'node:crypto';
import { ApiError } from '../core/api_error';
import type { User } from './user';
import type { World } from './world';

/** Media tickets are good for a little longer than the eight minutes after which clients renew them. */
const TICKET_LIFE_MS = 10 * 60_000;

/** Who is signed in: bearer tokens for calls and the socket, tickets for media addresses. */
export class SignIn {
  private readonly memberByToken = new Map<string, string>();
  private readonly tickets = new Map<string, { readonly token: string; readonly end: number }>();

  constructor(private readonly world: World) {}

  open(account: string, password: string): { token: string; user: User } {
    const user = [...this.world.users.values()].find((one) => one.account === account);
    const known = user && this.world.accounts.get(user.id);
    if (!known || known.password !== password) {
      throw new ApiError(401, 'AUTH_CREDENTIALS_INVALID', '账号或密码错误');
    }
    return { token: this.tokenFor(user.id), user };
  }

  tokenFor(memberId: string): string {
    const token = randomBytes(24).toString('base64url');
    this.memberByToken.set(token, memberId);
    return token;
  }

  memberOf(token: string): string | undefined {
    return this.memberByToken.get(token);
  }

  close(token: string): void {
    this.memberByToken.delete(token);
  }

  closeAllOf(memberId: string): void {
    for (const [token, id] of this.memberByToken) if (id === memberId) this.close(token);
  }

  /** A ticket ends with the sign-in that it was given to, if not before. */
  newTicket(token: string): string {
    for (const ticket of this.tickets.keys()) if (!this.admits(ticket)) this.tickets.delete(ticket);
    const ticket = randomBytes(18).toString('base64url');
    this.tickets.set(ticket, { token, end: Date.now() + TICKET_LIFE_MS });
    return ticket;
  }

  admits(ticket: string): boolean {
    const { token = '', end = 0 } = this.tickets.get(ticket) ?? {};
    return end > Date.now() && this.memberByToken.has(token);
  }
}
