import { KelvoApiError } from '../../core/kelvo_api_error';
import { answerOrRead } from '../answer_once';

interface Client {
  createFriendRequest(userId: string, toUserId: string): Promise<boolean>;
}

/** True when the two are friends at once; fails with the server's error. */
export function askForFriendship(
  client: Client,
  userId: string,
  toUserId: string,
): Promise<boolean> {
  const ask = () => client.createFriendRequest(userId, toUserId);
  // The server takes a request once: what it says to a second one tells what became of the first.
  const askAgain = () =>
    ask().catch((error: unknown) => {
      const { code } = error instanceof KelvoApiError ? error : {};
      if (code === 'DUPLICATE_PENDING') return false;
      if (code === 'ALREADY_FRIENDS') return true;
      throw error;
    });
  return answerOrRead(ask(), askAgain, () => true);
}
