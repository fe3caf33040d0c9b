import type { ReactNode } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePage, usePageStack } from '../../motion/pages/page_context';
import { OnDemand } from '../../widgets/on_demand';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { QuietPage } from '../../widgets/quiet_page';
import { appLockSettings } from '../app_lock/open';
import { sidePane } from '../side_pane/side_pane';
import { DevicesPage } from './devices/devices_page';
import { MeThemePage } from './settings/theme_page';

/** The pages that the tab leads to. */
const pages = {
  theme: () => <MeThemePage />,
  models: () => <LaterPage title="模型管理" line="模型稍后就能在这里管理" />,
  skills: () => <LaterPage title="技能管理" line="技能稍后就能在这里管理" />,
  autoCompact: () => <LaterPage title="自动压缩" line="自动压缩稍后就能在这里设置" />,
  devices: () => <DevicesPage />,
  appLock: () => <OnDemand of={appLockSettings} props={{}} />,
} satisfies Record<string, () => ReactNode>;

export type MePageKind = keyof typeof pages;

function LaterPage(texts: { title: string; line: string }) {
  return <QuietPage {...texts} pushed={usePage() !== undefined} />;
}

const paneId = (kind: MePageKind) => `me:${kind}`;
const kinds = Object.keys(pages) as MePageKind[];

/** Opens a page beside the tab, or on phones over it; `onLeft` then hears when the member is back. */
export function useOpenMePage(onLeft: (kind: MePageKind) => void): (kind: MePageKind) => void {
  const { pad } = useOverlayFrame();
  const stack = usePageStack();
  const pane = useProvider(sidePane);
  return (kind) => {
    if (pad) pane.open(paneId(kind), pages[kind]);
    else void stack.push(MotionRoutes.push(pages[kind])).then(() => onLeft(kind));
  };
}

/** The page that stands beside the tab; none on phones. */
export function usePageBeside(): MePageKind | undefined {
  const { page } = useProvider(sidePane);
  return useRead(page, () => kindOf(page.value?.id));
}

export function kindOf(id: string | undefined): MePageKind | undefined {
  return kinds.find((kind) => paneId(kind) === id);
}
