/** Milliseconds. */
const firstPause = 500;
const longestPause = 60_000;

/**
 * Does `work` until it succeeds: again after growing pauses, and as soon as the network is back. Fails like the last try
 * when `isEnough` says so of their number.
 */
export async function untilItWorks<T>(
  work: () => Promise<T>,
  isEnough: (tries: number) => boolean = () => false,
): Promise<T> {
  let pause = firstPause;
  for (let tries = 1; ; tries++) {
    try {
      return await work();
    } catch (error) {
      if (isEnough(tries)) throw error;
    }
    pause = (await networkReturns(pause)) ? firstPause : Math.min(pause * 2, longestPause);
  }
}

function networkReturns(within: number): Promise<boolean> {
  return new Promise((resolve) => {
    setTimeout(resolve, within, false);
    addEventListener('online', () => resolve(true), { signal: AbortSignal.timeout(within) });
  });
}
