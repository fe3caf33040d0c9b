import { useEffect, useSyncExternalStore } from 'react';
import * as BrandName from '../core/brand_name';
import type { ProviderContainer } from '../core/providers';
import { ContainerContext, useProvider } from '../core/use_provider';
import { useRead, useValue } from '../core/use_value';
import * as DataProviders from '../data/data_providers';
import * as PlatformProviders from '../data/platform_providers';
import { HomeShell } from '../features/home/home_shell';
import { LoginPage } from '../features/login/login_page';
import { FadePages } from '../motion/pages/fade_pages';
import { PageStackView } from '../motion/pages/page_stack_view';
import { type GlassQuality, GlassQualityScope } from '../widgets/glass/kelvo_glass';
import { KelvoToastHost } from '../widgets/overlays/toast_host';
import * as AppProviders from './app_providers';
import { routeOf } from './app_router';

/** Everything that the app shows: the two places, what is opened over them, and the toasts on top. */
export function KelvoApp({
  container,
  glassQuality,
}: {
  container: ProviderContainer;
  glassQuality: GlassQuality;
}) {
  return (
    <ContainerContext value={container}>
      <GlassQualityScope quality={glassQuality}>
        <KelvoToastHost
          toast={container.get(AppProviders.toast)}
          metrics={container.get(PlatformProviders.windowMetrics)}
        >
          <AppPages />
        </KelvoToastHost>
      </GlassQualityScope>
    </ContainerContext>
  );
}

function AppPages() {
  const auth = useProvider(DataProviders.authStore);
  const loggedIn = useRead(auth, () => auth.value.loggedIn);
  useTheme();
  useBrandTitle();
  return (
    <PageStackView
      stack={useProvider(AppProviders.pageStack)}
      root={
        <FadePages pageKey={routeOf(loggedIn)}>
          {loggedIn ? <HomeShell /> : <LoginPage />}
        </FadePages>
      }
    />
  );
}

/** The colour tokens follow `color-scheme`, so a change of theme needs nothing else. */
function useTheme(): void {
  const mode = useValue(useProvider(AppProviders.themePref));
  useEffect(() => {
    document.documentElement.style.colorScheme = mode === 'system' ? 'light dark' : mode;
  }, [mode]);
}

function useBrandTitle(): void {
  const zh = useSyncExternalStore(listenToLanguages, readsZh);
  useEffect(() => {
    document.title = BrandName.brandName(zh);
    document.documentElement.lang = 'zh-CN';
  }, [zh]);
}

function readsZh(): boolean {
  return BrandName.isZh(navigator.languages);
}

function listenToLanguages(onChange: () => void): () => void {
  window.addEventListener('languagechange', onChange);
  return () => window.removeEventListener('languagechange', onChange);
}
