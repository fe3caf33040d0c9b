/*
 * Makes what the home shell's tab bars need, the items they show and the controller for where they
 * stand, and ties what it creates to the provider's life through `onDispose`.
 */
import { DuoStripDockController } from '../../core/duo_strip_dock_controller';
import { type Provider, provider } from '../../core/providers';
import * as PlatformProviders from '../../data/platform_providers';
import * as StartProviders from '../../data/start_providers';
import type { TabBarItem } from '../../widgets/tab_bar/tab_bar_item';
import { homeTabItems } from './home_tabs';
import { ProjectTabSignal } from './project_tab_signal';

/** What the tab bars show. */
export const tabItems: Provider<readonly TabBarItem[]> = provider('homeTabItems', (ref) => {
  const projects = ref.get(StartProviders.projectNews);
  // It starts listening to `projects` on construction, so it must be disposed with the provider or
  // those listeners would stay. The badge counts from the same `projects`, so number and spoken
  // label agree.
  const projectTab = new ProjectTabSignal(projects);
  ref.onDispose(() => projectTab.dispose());
  return homeTabItems({
    channels: ref.get(StartProviders.channelRepository),
    contacts: ref.get(StartProviders.meBadgesSource),
    projects,
    projectTab,
  });
});

/** Where the tab bar stands. Also pages without it ask: their toasts float as high. */
export const stripDock: Provider<DuoStripDockController> = provider('stripDock', (ref) => {
  const dock = new DuoStripDockController(
    ref.get(PlatformProviders.windowMetrics),
    ref.get(PlatformProviders.reservedRegions),
  );
  ref.onDispose(() => dock.dispose());
  return dock;
});
