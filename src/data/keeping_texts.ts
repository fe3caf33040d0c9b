/*
 * Connects a store of kept texts to the life of the page and of the session. The caller's `build`
 * makes the keeper over that store, and two listeners then serve both until the provider is
 * disposed or the member signs out.
 */
import type { ProviderRef } from '../core/providers';
import { inBackground } from '../platform/app_lifecycle';
import { BrowserTabClaims } from '../platform/tab_claims';
import { openTabStorage } from '../platform/tab_storage';
import { KeptTexts } from './kept_texts';
import * as PlatformProviders from './platform_providers';
import * as StartProviders from './start_providers';

/** Builds a keeper of the member's texts: what it has not stored goes with the tab, and a logout clears it. */
export function keepingTexts<T extends { clearOnLogout(): Promise<void> }>(
  ref: ProviderRef,
  build: (texts: KeptTexts) => T,
  area?: string,
): T {
  const texts = new KeptTexts({
    storage: ref.get(PlatformProviders.storage),
    tab: openTabStorage(),
    tabs: new BrowserTabClaims(),
    memberId: StartProviders.memberId(ref),
    area,
  });
  const keeper = build(texts);
  ref.onDispose(
    ref.get(PlatformProviders.lifecycle).state.listen((state) => {
      // What is not stored yet goes into the tab now; once the page is in the foreground again,
      // that copy is removed.
      if (state === 'detached') texts.pageGoes();
      else if (!inBackground(state)) texts.pageStays();
    }),
  );
  StartProviders.onSignOut(ref, () => {
    // Nobody waits for the clearing, so a failure is only logged.
    keeper.clearOnLogout().catch((error) => {
      console.warn('[draft] the stored texts cannot be deleted', error);
    });
  });
  return keeper;
}
