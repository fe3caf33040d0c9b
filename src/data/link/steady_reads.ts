import { KelvoApiError } from '../../core/kelvo_api_error';
import type { WsConnectionState } from './kelvo_ws_client';

const firstPause = 1000;
const longestPause = 60_000;

type Read = () => Promise<unknown>;

/** For what sees to its own reads, each of which outlives the link. */
export type OwnReads = Pick<SteadyReads, 'readFor' | 'keepTrying' | 'isTrying' | 'stopTrying'>;

/** What could not be read is tried again, with growing pauses. */
export class SteadyReads {
  /** Rises when the link goes. */
  #connection = 0;
  /** What is wanted still, by who wants it. */
  readonly #wanted = new Map<object, { readonly read: Read }>();

  /**
   * For what each connect reads anew: further tries are given up when the link goes. Resolves after the first one,
   * however it ended.
   */
  async read(read: Read): Promise<void> {
    const connection = this.#connection;
    if (!(await works(read))) void tryAgain(read, () => connection === this.#connection);
  }

  /** For what no connect reads anew. Resolves after the first try, however it ended. */
  async readFor(owner: object, read: Read): Promise<void> {
    this.stopTrying(owner);
    try {
      await read();
    } catch (error) {
      void this.keepTrying(owner, read, error);
    }
  }

  /** For what has just failed. An owner has one read at a time; it goes on soon after the next connect. */
  async keepTrying(owner: object, read: Read, failure?: unknown): Promise<void> {
    const wish = { read };
    const isWanted = () => this.#wanted.get(owner) === wish;
    this.#wanted.set(owner, wish);
    if (!isFinal(failure)) await tryAgain(read, isWanted);
    if (isWanted()) this.stopTrying(owner);
  }

  isTrying(owner: object): boolean {
    return this.#wanted.has(owner);
  }

  /** The owner reads anew by itself, or is gone. */
  stopTrying(owner: object): void {
    this.#wanted.delete(owner);
  }

  handleConnectionState(state: WsConnectionState): void {
    if (state !== 'connected') this.#connection += 1;
    else for (const [owner, { read }] of [...this.#wanted]) void this.keepTrying(owner, read);
  }
}

/** Ends when nothing is left to try. */
async function tryAgain(read: Read, isWanted: () => boolean): Promise<void> {
  let pause = firstPause;
  do {
    const end = pause;
    await new Promise((resolve) => setTimeout(resolve, end));
    pause = Math.min(pause * 2, longestPause);
  } while (isWanted() && !(await works(read)));
}

async function works(read: Read): Promise<boolean> {
  try {
    await read();
    return true;
  } catch (error) {
    return isFinal(error);
  }
}

function isFinal(error: unknown): boolean {
  return error instanceof KelvoApiError && error.isFinal;
}
