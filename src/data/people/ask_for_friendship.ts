import { KelvoApiError } from '../../core/kelvo_api_error';

interface Client {
  createFriendRequest(userId: string, toUserId: string): Promise<boolean>;
}

/** True when the two are friends at once; fails with the server's error. */
export async function askForFriendship(
  client: Client,
  userId: string,
  toUserId: string,
): Promise<boolean> {
  const ask = () => client.createFriendRequest(userId, toUserId);
  try {
    return await ask();
  } catch (error) {
    if (!(error instanceof KelvoApiError && error.isUnanswered)) throw error;
    // The server takes a request once: what it says to a second one tells what became of the first.
    return ask().catch((again: unknown) => {
      const { code } = again instanceof KelvoApiError ? again : {};
      if (code === 'DUPLICATE_PENDING') return false;
      if (code === 'ALREADY_FRIENDS') return true;
      throw error;
    });
  }
}
