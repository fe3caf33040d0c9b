import type { ProviderContainer } from '../core/providers';
import { isStored } from '../data/auth/auth_repository';
import * as PlatformProviders from '../data/platform_providers';
import * as StartProviders from '../data/start_providers';

/**
 * The tabs of a browser share one stored login. When it changes in one, the others begin anew with it: left to
 * notice the end of their own, they would delete the login that has come after it.
 */
export function followOtherTabs(container: ProviderContainer): void {
  const auth = container.get(StartProviders.authStore);
  const storage = container.get(PlatformProviders.storage);
  const tabs = new BroadcastChannel('kelvo.sign-in');
  const follow = async () => {
    if (!(await isStored(storage, auth.value.token))) location.reload();
  };
  tabs.onmessage = follow;
  // Another tab may have signed in since this one has read the storage.
  if (!auth.value.loggedIn) void follow();
  container.onDispose(() => tabs.close());
  container.onDispose(
    auth.listen((now, before) => {
      if (now.token !== before.token) tabs.postMessage('changed');
    }),
  );
}
