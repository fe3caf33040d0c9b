import { type ReactNode, useEffect } from 'react';
import { drawerWidth } from '../../motion/pages/drawer_route';
import { usePage, usePaneStack } from '../../motion/pages/page_context';
import { PageStackView } from '../../motion/pages/page_stack_view';
import { DuoPaneBounds } from '../../widgets/duo/duo_top_bar';
import { SafeAreaContext } from '../../widgets/duo/safe_area_context';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import styles from './chat_detail_drawer.module.css';

/** The information page of a chat over the conversation; what it opens stays in the drawer. */
export function ChatDetailDrawer({ children }: { children?: ReactNode }) {
  const { width, right } = useOverlayFrame();
  const page = usePage();
  const stack = usePaneStack();
  // Who leaves the drawer leaves the page in it, too: that may have something to ask.
  useEffect(() => {
    const canPop = () => stack.entries.value.at(-1)?.canPop ?? true;
    return page?.guard({ canPop, onRefused: () => stack.maybePop() });
  }, [page, stack]);
  const bounds = { left: Math.max(0, width - drawerWidth), right: width };
  return (
    <div className={styles.drawer} style={{ width: drawerWidth, paddingRight: right }}>
      <DuoPaneBounds value={bounds}>
        <SafeAreaContext value={true}>
          <PageStackView stack={stack} root={children} />
        </SafeAreaContext>
      </DuoPaneBounds>
    </div>
  );
}
