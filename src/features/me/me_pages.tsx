import type { ReactNode } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { OnDemand } from '../../widgets/on_demand';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { appLockSettings } from '../app_lock/open';
import { modelsPage } from '../models/open';
import { useOpenFromTab } from '../side_pane/beside';
import { sidePane } from '../side_pane/side_pane';
import { skillsPage } from '../skills/open';
import { AutoCompactPage } from './auto_compact/auto_compact_page';
import { DevicesPage } from './devices/devices_page';
import { MeThemePage } from './settings/theme_page';

/** The pages that the tab leads to. */
const pages = {
  theme: () => <MeThemePage />,
  models: () => <OnDemand of={modelsPage} props={{}} />,
  skills: () => <OnDemand of={skillsPage} props={{}} />,
  autoCompact: () => <AutoCompactPage />,
  devices: () => <DevicesPage />,
  appLock: () => <OnDemand of={appLockSettings} props={{}} />,
} satisfies Record<string, () => ReactNode>;

export type MePageKind = keyof typeof pages;

const paneId = (kind: MePageKind) => `me:${kind}`;
const kinds = Object.keys(pages) as MePageKind[];

/** Opens a page beside the tab, or on phones over it; resolves once the member has left it. */
export function useOpenMePage(): (kind: MePageKind) => Promise<void> {
  const open = useOpenFromTab();
  return (kind) => open(paneId(kind), pages[kind], {}, { outlastsFolding: true });
}

/** Opens a page over another one than the tab; resolves once the member is back. */
export function openMePage(stack: PageStack, kind: MePageKind): Promise<void> {
  return stack.push(MotionRoutes.push(pages[kind]));
}

/** The page that stands beside the tab; none on phones. */
export function usePageBeside(): MePageKind | undefined {
  const { page } = useProvider(sidePane);
  const { pad } = useOverlayFrame();
  const id = useRead(page, (page) => page.value?.id);
  return pad ? kinds.find((kind) => paneId(kind) === id) : undefined;
}
