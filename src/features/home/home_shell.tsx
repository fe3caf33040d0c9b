/*
 * Lays out the signed-in view from the window's frame, the open tab and the density chosen for the
 * conversation list. A tap in either bar goes to `shell.tapTab`, and the new tab value comes back
 * through `useValue` to set the column's width, the bounds of both panes and the place of the
 * connection banner. On a tablet the right side holds two views in one place, the conversation
 * side and the projects, and shows one of them at a time. One connection watch feeds both the
 * layout and the banner.
 */
import { type CSSProperties, useEffect, useState } from 'react';
import type { DuoTopBarLayout } from '../../core/duo_top_bar_rule';
import { ValueNotifier } from '../../core/notifier';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as StartProviders from '../../data/start_providers';
import { PaneScope } from '../../motion/pages/page_scope';
import { densityMeasures } from '../../widgets/chat_row/chat_list_density';
import { DuoSafeArea } from '../../widgets/duo/duo_safe_area';
import { DuoStripTabBar } from '../../widgets/duo/duo_strip_tab_bar';
import { DuoPaneBounds, DuoTopBarHost } from '../../widgets/duo/duo_top_bar';
import { LateView } from '../../widgets/late_view';
import { OnDemand } from '../../widgets/on_demand';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { ConnectionBanner } from '../../widgets/pages/connection_banner';
import { ConnectionWatch } from '../../widgets/pages/connection_watch';
import { bucketOf } from '../chat_list/chat_list_density_pref';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { projectPane } from '../project/open';
import { shareInHost } from '../share_in/late_host';
import * as HomeProviders from './home_providers';
import styles from './home_shell.module.css';
import { HomeTabBar } from './home_tab_bar';
import { homeTabs } from './home_tabs';
import { KeptView } from './kept_view';
import { RightPane } from './right_pane';
import { TabStack } from './tab_stack';
import { useHomeShell } from './use_home_shell';

/** Of the second pane, for lines to be set as on a phone. */
const leastWidth = 300;

/**
 * What a signed-in member sees: the tabs, with the bar that switches them. A tablet has room for a second pane
 * beside them, and the list of conversations there is as wide as the member likes.
 */
export function HomeShell() {
  const frame = useOverlayFrame();
  const { pad } = frame;
  const shell = useHomeShell(pad);
  const tab = useValue(shell.tab);
  const [projectsVisited, setProjectsVisited] = useState(false);
  // Set while rendering, so React renders again with the new state before the children. The second
  // condition keeps this from looping. It never goes back to false, so the project pane is mounted
  // at the first visit and then kept with its state.
  if (tab === 'project' && !projectsVisited) setProjectsVisited(true);
  const bucket = bucketOf(frame);
  const listDensity = useValue(useProvider(ChatListProviders.densityPref))[bucket];
  // The other tabs have no narrow form, so leaving the messages widens the column to `full`
  // without touching the stored choice.
  const density = tab === 'messages' ? listDensity : 'full';
  const { paneWidth } = densityMeasures[density];
  const column = pad ? `${paneWidth}px` : '100%';
  const columnEnd = frame.left + paneWidth;
  const columnBounds = pad ? { left: frame.left, right: columnEnd } : undefined;
  // Both bounds count from the window's left edge. With an inset of 20 on the left, none on the
  // right, a column of 320 and a window of 1000, the column runs from 20 to 340 and the right pane
  // from 340.5 to 1000.
  const rightBounds = { left: columnEnd + 0.5, right: frame.width - frame.right };
  // Made once and shared: the right pane's host and, when the banner lies over that pane, the
  // banner's host get this same notifier. A new one at each render would cut them off from each
  // other.
  const [rightTopBar] = useState(() => new ValueNotifier<DuoTopBarLayout | undefined>(undefined));

  const dockLayout = useValue(useProvider(HomeProviders.stripDock).layout);
  const bar = {
    items: useProvider(HomeProviders.tabItems),
    current: homeTabs.indexOf(tab),
    // Wrapped in a function because `tapTab` reads private fields through `this`, which a bare
    // method reference would lose.
    onTap: (index: number) => shell.tapTab(index),
  };

  const watch = useConnectionWatch();
  const bannerShown = useValue(watch) !== 'hidden';
  // True on a tablet while the list is narrower than `full`. The banner then moves to the right
  // pane and the tabs get no `data-banner`; with the contacts open, density is `full` and it stays
  // over the column.
  const bannerOverRight = pad && density !== 'full';
  return (
    <DuoSafeArea
      className={`${styles.shell} ${!pad && tab === 'me' ? styles.grouped : ''}`}
      strip={<DuoStripTabBar layout={dockLayout} {...bar} />}
    >
      <div
        className={styles.panes}
        data-pad={pad || undefined}
        style={{ '--column': column } as CSSProperties}
      >
        <div className={styles.column}>
          <div className={styles.tabs} data-banner={(bannerShown && !bannerOverRight) || undefined}>
            <DuoPaneBounds value={columnBounds}>
              <TabStack shell={shell} pad={pad} bucket={bucket} />
            </DuoPaneBounds>
          </div>
          <HomeTabBar pad={pad} density={density} {...bar} />
        </div>
        {pad && (
          <div
            className={styles.right}
            data-narrow={rightBounds.right - rightBounds.left < leastWidth || undefined}
          >
            <PaneScope>
              <DuoPaneBounds value={rightBounds}>
                <DuoTopBarHost value={rightTopBar}>
                  <RightPane
                    shell={shell}
                    hidden={tab === 'project'}
                    bannerShown={bannerShown && bannerOverRight}
                  />
                </DuoTopBarHost>
                <KeptView shown={tab === 'project'}>
                  {projectsVisited && <OnDemand of={projectPane} props={{}} />}
                </KeptView>
              </DuoPaneBounds>
            </PaneScope>
          </div>
        )}
        <div className={styles.banner} data-over={bannerOverRight ? 'right' : 'column'}>
          <DuoPaneBounds value={columnBounds}>
            <DuoTopBarHost value={bannerOverRight ? rightTopBar : undefined}>
              <ConnectionBanner watch={watch} />
            </DuoTopBarHost>
          </DuoPaneBounds>
        </div>
      </div>
      <LateView of={shareInHost} props={{ land: (channelId) => shell.landShared(channelId) }} />
    </DuoSafeArea>
  );
}

function useConnectionWatch(): ConnectionWatch {
  const link = useValue(useProvider(StartProviders.liveLink));
  const [watch] = useState(() => new ConnectionWatch());
  // While there is no link this does nothing. What `follow` returns becomes the effect's cleanup,
  // so React ends one following before it starts the next for another link.
  useEffect(() => link && watch.follow(link.state), [watch, link]);
  return watch;
}
