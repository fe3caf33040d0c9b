/*
 * Shows the current tab as a single round button, with a dot when any of the tabs has news. A tap
 * pushes a menu onto the root stack and waits for it: choosing a tab pops the page with that tab's
 * index, which is then handed to `onTap`. The dot follows the items' own notifiers, so it changes
 * without the parent rendering again.
 */
import { type MouseEvent, useCallback, useSyncExternalStore } from 'react';
import { MotionBadge } from '../../motion/motion_badge';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { useRootStack } from '../../motion/pages/page_context';
import { Pressable } from '../../motion/pressable';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { KelvoTabIcon } from '../icons/tab_icon';
import styles from './avatar_tab_fab.module.css';
import { countOf, glowOf, newsOf, type TabBarItem, type TabBarProps } from './tab_bar_item';
import { TabPopover, tabPopoverPlacement } from './tab_popover';

/** All that fits under the narrowest list: the current place, and a menu with the others. */
export function AvatarTabFab({ items, current, onTap }: TabBarProps) {
  const stack = useRootStack();
  const news = useAnyNews(items);
  const item = items[current];
  // Stands after the hooks, which must run in the same order on each render, also when `current`
  // points at no item.
  if (!item) return null;
  const open = async ({ currentTarget }: MouseEvent) => {
    const chosen = await stack.push(
      MotionRoutes.menu<number>(
        (page) => <TabPopover items={items} current={current} onTap={(index) => page.pop(index)} />,
        {
          barrierLabel: '关闭页面切换菜单',
          placement: tabPopoverPlacement(currentTarget.getBoundingClientRect()),
        },
      ),
    );
    // Leaving the menu without a choice gives undefined. A plain truth test would also drop index
    // 0, the first tab.
    if (chosen !== undefined) onTap(chosen);
  };
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.fab}
      aria-label={`切换页面，当前${item.label}`}
      aria-haspopup="dialog"
      data-testid="pad-tabbar-fab"
      onClick={(event) => void open(event)}
    >
      <KelvoGlassSurface glassKind="thick" radius={24} className={styles.face}>
        <KelvoTabIcon kind={item.icon} size={24} selected />
      </KelvoGlassSurface>
      <MotionBadge steady count={news ? 1 : 0} className={styles.news}>
        {() => <span className={styles.dot} data-testid="pad-tabbar-fab-dot" />}
      </MotionBadge>
    </Pressable>
  );
}

/** Whether anything anywhere wants the member's attention. */
function useAnyNews(items: readonly TabBarItem[]): boolean {
  // Kept while `items` is the same array; a new array on each render would make React unsubscribe
  // and subscribe each time.
  const subscribe = useCallback(
    (onChange: () => void) => {
      const stops = items.flatMap((item) => [
        newsOf(item).listen(onChange),
        glowOf(item).listen(onChange),
      ]);
      return () => {
        for (const stop of stops) stop();
      };
    },
    [items],
  );
  // The snapshot is a plain boolean, so a count going from 1 to 2 causes no new render.
  return useSyncExternalStore(subscribe, () =>
    items.some((item) => countOf(item) > 0 || glowOf(item).value),
  );
}
