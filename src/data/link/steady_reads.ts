import { KelvoApiError } from '../../core/kelvo_api_error';
import type { WsConnectionState } from './kelvo_ws_client';

const firstPause = 1000;
const longestPause = 60_000;

/**
 * Reads of what may have changed while the link was down. One that fails is tried again, with growing pauses, as long as
 * the link stands; the next connect reads anew.
 */
export class SteadyReads {
  /** Rises when the link goes: what waits for another try is given up. */
  #connection = 0;

  /** Resolves after the first try, however it ended; further ones follow on their own. */
  async read(read: () => Promise<unknown>): Promise<void> {
    const connection = this.#connection;
    if (!(await works(read)) && connection === this.#connection) this.readLater(read);
  }

  /** For what has just failed: the next try follows after a pause. */
  readLater(read: () => Promise<unknown>): void {
    const connection = this.#connection;
    const tryAgain = (pause: number) => {
      setTimeout(async () => {
        if (connection !== this.#connection || (await works(read))) return;
        tryAgain(Math.min(pause * 2, longestPause));
      }, pause);
    };
    tryAgain(firstPause);
  }

  handleConnectionState(state: WsConnectionState): void {
    if (state !== 'connected') this.#connection += 1;
  }
}

/** Whether nothing is left to try. */
async function works(read: () => Promise<unknown>): Promise<boolean> {
  try {
    await read();
    return true;
  } catch (error) {
    return error instanceof KelvoApiError && error.isFinal;
  }
}
