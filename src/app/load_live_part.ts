import { afterFrame } from '../core/after_frame';
import type { ProviderContainer } from '../core/providers';
import { untilItWorks } from '../core/until_it_works';
import * as StartProviders from '../data/start_providers';
import * as ChatListProviders from '../features/chat_list/chat_list_providers';

/** A list that takes longer than this is not waited for: the link may be what gets it. */
const patience = 1000;

/**
 * Starts the live part of the app as soon as the conversations stand, or at once where none are awaited. What happened
 * on the server until then is read when the link opens.
 */
export function loadLivePart(container: ProviderContainer): void {
  const { loaded } = container.get(ChatListProviders.controller);
  const { loggedIn } = container.get(StartProviders.authStore).value;
  const begin = () => {
    stop();
    clearTimeout(timer);
    // Its code comes while the conversations are drawn.
    const coming = load();
    afterFrame(async () => (await coming).startLivePart(container));
  };
  const stop = loaded.listen(begin);
  const timer = setTimeout(begin, loggedIn ? patience : 0);
  container.onDispose(() => clearTimeout(timer));
}

function load() {
  return untilItWorks(async () => {
    // The first thing that it does is to ask the server for more.
    const [live] = await Promise.all([import('./live_part'), import('../data/api/live_api')]);
    return live;
  });
}
