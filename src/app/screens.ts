import type { ProviderContainer } from '../core/providers';
import * as StartProviders from '../data/start_providers';
import { chatPage, chatPane } from '../features/chat/open';
import * as ChatListProviders from '../features/chat_list/chat_list_providers';
import { contactsTab } from '../features/contacts/open';
import { meTab } from '../features/me/open';
import { projectPage, projectsTab } from '../features/project/open';
import { chatSearch } from '../features/search/open';
import { registerServiceWorker } from '../platform/service_worker';
import { GroupedViewOnDemand } from '../widgets/on_demand';

/** Most launches never show it. */
export const loginPage = new GroupedViewOnDemand<object>(async () => {
  const { LoginPage } = await import('../features/login/login_page');
  return LoginPage;
});

/** Loads what the member may need next, once the first screen has got all of its own. */
export function loadAhead(container: ProviderContainer): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const soon = (load: () => void) => {
    clearTimeout(timer);
    timer = setTimeout(load, 2000);
  };
  container.onDispose(() => clearTimeout(timer));
  // Before the sign-in there is no list to wait for.
  if (!container.get(StartProviders.authStore).value.loggedIn) soon(registerServiceWorker);
  const { loaded } = container.get(ChatListProviders.controller);
  const stop = loaded.listen(() => {
    stop();
    soon(() => {
      // Where it fails, the screen itself tries again.
      for (const view of [
        chatPage,
        chatPane,
        contactsTab,
        projectsTab,
        projectPage,
        meTab,
        chatSearch,
        loginPage,
      ])
        view.load().catch(() => {});
      // Begins to fetch the logos, which then show at once.
      import('../data/models/model_providers')
        .then(({ modelVendors }) => container.get(modelVendors))
        .catch(() => {});
      registerServiceWorker();
    });
  });
}
