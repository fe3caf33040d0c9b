import { createRoot } from 'react-dom/client';
import { override, ProviderContainer } from '../core/providers';
import { nowMs } from '../core/time_stamp_util';
import { appLockBootstrap } from '../data/app_lock/stored_app_lock';
import { readPersisted as readLogin } from '../data/auth/auth_repository';
import * as PlatformProviders from '../data/platform_providers';
import * as StartProviders from '../data/start_providers';
import { findAppLock, followAppLockOfOtherTabs } from '../features/app_lock/load_app_lock';
import { chatOpener } from '../features/chat/chat_opener';
import { keptDrafts } from '../features/chat/composer/kept_drafts';
import { openChat } from '../features/chat/open';
import { readPersisted as readDensity } from '../features/chat_list/chat_list_density_pref';
import * as ChatListProviders from '../features/chat_list/chat_list_providers';
import { readPersisted as readTheme, themeBootstrap } from '../features/me/theme_pref';
import { projectPages } from '../features/project/open';
import { projectOpener } from '../features/project/project_opener';
import { deafToTurns } from '../motion/endless_turns';
import { openKeyValueStorage } from '../platform/key_value_storage';
import { KelvoGlassTier } from '../widgets/glass/kelvo_glass_tier';
import { movingFrames } from '../widgets/glass/moving_frames';
import { followRoute } from './app_router';
import { loadBootStorage } from './boot_storage_snapshot';
import { followTranslation } from './follow_translation';
import { KelvoApp } from './kelvo_app';
import { loadLivePart } from './load_live_part';
import { followOtherTabs } from './other_tabs';
import { loadAhead, loginPage } from './screens';

/** Reads from the device what the first screen depends on, then shows it. */
export async function startApp(place: HTMLElement): Promise<ProviderContainer> {
  const storage = await loadBootStorage(await openKeyValueStorage());
  const login = await readLogin(storage);
  // The app must not stand open because its lock could not be loaded: then nothing is shown.
  const lock = await findAppLock(storage, login?.memberId);
  const theme = await readTheme(storage);
  const density = await readDensity(storage);
  const container = new ProviderContainer([
    override(PlatformProviders.storage, storage),
    override(StartProviders.authBootstrap, login),
    override(appLockBootstrap, lock?.record),
    override(themeBootstrap, theme),
    override(ChatListProviders.densityBootstrap, density),
    override(chatOpener, openChat),
    override(projectOpener, projectPages),
  ]);
  const glassTier = await KelvoGlassTier.load({
    storage,
    lifecycle: container.get(PlatformProviders.lifecycle).state,
    frames: movingFrames,
    accelerated: CSS.supports('backdrop-filter', 'blur(1px)'),
    now: nowMs,
  });
  container.get(StartProviders.pushManager).init();
  askForChats(container);
  // The conversation list shows drafts from before a reload.
  container.get(keptDrafts);
  followRoute(container);
  followOtherTabs(container);
  followAppLockOfOtherTabs(container);
  lock?.seat(container);
  if (!login) await loginPage.load().catch(() => {});
  // Forms are for the app alone: the browser would load the page anew with what is in them.
  document.addEventListener('submit', (event) => event.preventDefault());
  followTranslation(place);
  const startPage = [...place.children];
  const onUncaughtError = (error: unknown) => {
    // Nothing is left on the page. The script in index.html hears of the error, and shows the words that it has for it.
    place.append(...startPage);
    reportError(error);
  };
  createRoot(deafToTurns(place), { onUncaughtError }).render(
    <KelvoApp container={container} glassQuality={glassTier.startQuality} />,
  );
  glassTier.start();
  loadLivePart(container);
  loadAhead(container);
  return container;
}

/**
 * Has the conversations and the ticket for their pictures on their way at once. The live link opens later, and reads the
 * conversations again for what came meanwhile.
 */
function askForChats(container: ProviderContainer): void {
  const auth = container.get(StartProviders.authStore);
  const chats = container.get(StartProviders.channelWindow);
  const ask = () => {
    if (!auth.value.loggedIn) return;
    // A failure is the link's business, which tries again.
    chats.ensureFirst().catch(() => {});
    container.get(StartProviders.mediaTicketManager).start();
  };
  ask();
  container.onDispose(
    auth.listen((now, before) => {
      if (now.loggedIn !== before.loggedIn) ask();
    }),
  );
}
