import type { Unsubscribe } from '../../core/notifier';
import {
  type AppLifecycle,
  type AppLifecycleState,
  inBackground,
} from '../../platform/app_lifecycle';
import { type Moment, thisMoment } from '../app_lock/away_time';
import { deriveCacheKey, withoutOrigin } from './attachment_key';

const refreshInterval = 480_000;
const longAgo: Moment = { wall: 0, steady: 0 };

interface MediaTicketSetup {
  /** The origin of the server, without a trailing slash. */
  server: string;
  lifecycle: AppLifecycle;
  fetchTicket: () => Promise<string | undefined>;
}

/**
 * Keeps a ticket that opens the server's files without the member's token, and puts it into their
 * addresses. It is renewed while the app is in use.
 */
export class MediaTicketManager {
  readonly #setup: MediaTicketSetup;
  #ticket?: string;
  #fetchedAt = longAgo;
  #timer?: ReturnType<typeof setTimeout>;
  #refreshing?: Promise<void>;
  /** Set between `start` and `stop`. */
  #unlisten?: Unsubscribe;
  /** Rises with each sign-out: a ticket that was asked for before it is dropped. */
  #epoch = 0;

  constructor(setup: MediaTicketSetup) {
    this.#setup = setup;
  }

  start(): void {
    if (this.#unlisten) return;
    const { state } = this.#setup.lifecycle;
    this.#unlisten = state.listen((next) => this.#follow(next));
    this.#follow(state.value);
  }

  /** Ends the renewal and forgets the ticket. */
  stop(): void {
    this.#unlisten?.();
    this.#unlisten = undefined;
    this.#disarm();
    this.#epoch += 1;
    this.#refreshing = undefined;
    this.#ticket = undefined;
    this.#fetchedAt = longAgo;
  }

  /** Whether the ticket is sure to open files: there is none after a start without a network, and it may run out. */
  get isFresh(): boolean {
    return this.#age < refreshInterval;
  }

  /** Fetches a new ticket; the old one stays when that fails. Never throws. */
  refreshNow(): Promise<void> {
    this.#refreshing ??= this.#refresh();
    return this.#refreshing;
  }

  /**
   * The address with the ticket. A path is one on our server, and so is that of an uploaded file,
   * whichever host the server names with it. Any other address of another server comes back as it
   * is, because whoever gets the ticket can read the member's files.
   */
  sign(url: string): string {
    const { server } = this.#setup;
    const path = deriveCacheKey(url) === undefined ? url : withoutOrigin(url);
    const address = path.startsWith('/') ? server + path : path;
    if (this.#ticket === undefined || originOf(address) !== originOf(server)) return address;
    const mark = /^[^#]*\?/.test(address) ? '&' : '?';
    return address.replace(/(?=#)|$/, `${mark}mt=${encodeURIComponent(this.#ticket)}`);
  }

  async #refresh(): Promise<void> {
    const epoch = this.#epoch;
    const ticket = await this.#setup.fetchTicket().catch(() => undefined);
    if (epoch !== this.#epoch) return;
    this.#refreshing = undefined;
    if (!ticket) return;
    this.#ticket = ticket;
    this.#fetchedAt = thisMoment();
  }

  #follow(state: AppLifecycleState): void {
    if (inBackground(state)) this.#disarm();
    else this.#keepFresh();
  }

  #keepFresh(): void {
    const rest = this.isFresh ? refreshInterval - this.#age : refreshInterval;
    if (!this.isFresh) void this.refreshNow();
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      this.#keepFresh();
    }, rest);
  }

  get #age(): number {
    const { wall, steady } = thisMoment();
    return Math.max(wall - this.#fetchedAt.wall, steady - this.#fetchedAt.steady);
  }

  #disarm(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}

function originOf(url: string): string | undefined {
  try {
    return new URL(url).origin;
  } catch {
    return undefined;
  }
}
