import { useEffect, useLayoutEffect } from 'react';
import * as BrandName from '../core/brand_name';
import type { ProviderContainer } from '../core/providers';
import { ContainerContext, useProvider } from '../core/use_provider';
import { useRead, useValue } from '../core/use_value';
import { useZh } from '../core/use_zh';
import * as PlatformProviders from '../data/platform_providers';
import * as StartProviders from '../data/start_providers';
import { AppLockHost } from '../features/app_lock/app_lock_host';
import * as HomeProviders from '../features/home/home_providers';
import { HomeShell } from '../features/home/home_shell';
import { themePref } from '../features/me/theme_pref';
import { appUpdateHost, canUpdate } from '../features/update/open';
import { FadePages } from '../motion/pages/fade_pages';
import { PageShownContext } from '../motion/pages/page_context';
import { PageStackView } from '../motion/pages/page_stack_view';
import { BackGesturesContext } from '../motion/pages/predictive_back';
import { DuoTopBarScope } from '../widgets/duo/duo_top_bar_scope';
import { type GlassQuality, GlassQualityScope } from '../widgets/glass/kelvo_glass';
import { LateView } from '../widgets/late_view';
import { OnDemand } from '../widgets/on_demand';
import { KelvoToastHost } from '../widgets/overlays/toast_host';
import { TabBarDockedContext } from '../widgets/tab_bar/tab_bar_docked';
import { AndroidRootBackScope } from './android_root_back_scope';
import * as AppProviders from './app_providers';
import { routeOf } from './app_router';
import { loginPage } from './screens';

/** Everything that the app shows: the two places, what is opened over them, the toasts, the lock. */
export function KelvoApp({
  container,
  glassQuality,
}: {
  container: ProviderContainer;
  glassQuality: GlassQuality;
}) {
  const tabBarDocked = useValue(container.get(HomeProviders.stripDock).hideBottomBar);
  const back = container.get(AppProviders.backHistory);
  // After the effects of all views within.
  useLayoutEffect(() => back.dropLost(), [back]);
  const overlays = {
    toast: container.get(AppProviders.toast),
    metrics: container.get(PlatformProviders.windowMetrics),
  };
  return (
    <ContainerContext value={container}>
      <GlassQualityScope quality={glassQuality}>
        <TabBarDockedContext value={tabBarDocked}>
          <AppLockHost {...overlays} back={back}>
            <KelvoToastHost {...overlays}>
              <BackGesturesContext value={container.get(AppProviders.backGestures)}>
                <DuoTopBarScope report={container.get(PlatformProviders.reservedRegions).report}>
                  <AppPages />
                </DuoTopBarScope>
              </BackGesturesContext>
            </KelvoToastHost>
          </AppLockHost>
        </TabBarDockedContext>
      </GlassQualityScope>
    </ContainerContext>
  );
}

function AppPages() {
  const auth = useProvider(StartProviders.authStore);
  const loggedIn = useRead(auth, (auth) => auth.value.loggedIn);
  useTheme();
  useBarColour(loggedIn);
  useBrandTitle();
  // Who asked for something and is signed out before it ends has left, though the page is still on its way out.
  const isPlaceShown = () => auth.value.loggedIn === loggedIn;
  return (
    <PageShownContext value={isPlaceShown}>
      <PageStackView
        stack={useProvider(AppProviders.pageStack)}
        root={
          <>
            <FadePages pageKey={routeOf(loggedIn)}>
              {loggedIn ? (
                <AndroidRootBackScope>
                  <HomeShell />
                </AndroidRootBackScope>
              ) : (
                <OnDemand of={loginPage} props={{}} />
              )}
            </FadePages>
            {canUpdate() && <LateView of={appUpdateHost} props={{}} />}
          </>
        }
      />
    </PageShownContext>
  );
}

/** The colours and the system's bars follow what index.html has for each theme. */
function useTheme(): void {
  const mode = useValue(useProvider(themePref));
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = mode;
    const metas = document.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]');
    metas.forEach((meta, index) => {
      const theme = index === 0 ? 'light' : 'dark';
      const always = mode === theme ? 'all' : 'not all';
      meta.media = mode === 'system' ? `(prefers-color-scheme: ${theme})` : always;
    });
  }, [mode]);
}

/** In the light, the pages before the sign-in have another colour, which goes on behind the status bar. */
function useBarColour(loggedIn: boolean): void {
  useLayoutEffect(() => {
    const light = document.querySelector('meta[name="theme-color"]');
    light?.setAttribute('content', loggedIn ? '#ffffff' : '#f2f2f7');
  }, [loggedIn]);
}

function useBrandTitle(): void {
  const zh = useZh();
  useEffect(() => {
    document.title = BrandName.brandName(zh);
  }, [zh]);
}
