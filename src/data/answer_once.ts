import { KelvoApiError } from '../core/kelvo_api_error';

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
    const isUnanswered = error instanceof KelvoApiError && error.isUnanswered;
    if (!isUnanswered || (await isStillToDo().catch(() => true))) throw error;
    return undefined;
  }
}
