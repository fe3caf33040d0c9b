import { KelvoApiError } from '../core/kelvo_api_error';

/** Milliseconds. Before it, a line that has gone silent has kept the member waiting for the call itself. */
const longestLook = 10_000;

/** What a look at the server gives; undefined when it fails or takes too long. */
export function soonOrNever<T>(look: Promise<T>): Promise<T | undefined> {
  const patience = new Promise<undefined>((resolve) => setTimeout(resolve, longestLook));
  return Promise.race([look.catch(() => undefined), patience]);
}

/**
 * For what the server takes once, such as a yes to a request, or a deletion. Where nobody knows what became of the call,
 * it counts as done, without an answer, unless the server says that it is still to be done, or says nothing; then it
 * fails with the first error.
 */
export async function answerOnce<T>(
  call: Promise<T>,
  isStillToDo: () => Promise<boolean>,
): Promise<T | undefined> {
  try {
    return await call;
  } catch (error) {
    if (!isUnanswered(error) || ((await soonOrNever(isStillToDo())) ?? true)) throw error;
    return undefined;
  }
}

/** For a change whose answer is needed: where that got lost, it is read, and counts if `isDone` finds the change there. */
export async function answerOrRead<T>(
  call: Promise<T>,
  read: () => Promise<T | undefined>,
  isDone: (answer: T) => boolean,
): Promise<T> {
  try {
    return await call;
  } catch (error) {
    const now = isUnanswered(error) ? await soonOrNever(read()) : undefined;
    if (now === undefined || !isDone(now)) throw error;
    return now;
  }
}

/** Nobody knows what became of the call that failed with this. */
export function isUnanswered(error: unknown): boolean {
  return error instanceof KelvoApiError && error.isUnanswered;
}
