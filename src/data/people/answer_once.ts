import { KelvoApiError } from '../../core/kelvo_api_error';

/**
 * For what the server takes once, such as a yes to a request. Where nobody knows what became of the call, it counts as
 * done when nothing waits for it any more; else it fails with the server's error.
 */
export async function answerOnce(
  call: Promise<unknown>,
  stillWaits: () => Promise<boolean>,
): Promise<void> {
  try {
    await call;
  } catch (error) {
    const isUnanswered = error instanceof KelvoApiError && error.isUnanswered;
    if (!isUnanswered || (await stillWaits().catch(() => true))) throw error;
  }
}
