/*
 * Lays out the conversation list as one scroller with a bar over it, for phones and for the list
 * pane on pads. The list controller and the channel window come from providers; the page reads
 * their notifiers and hands both objects to the paging and the rows. One viewport object, built
 * from the scroller, the row height and the lower edge of the bar, feeds the collapse of the bar,
 * the paging and the rows. The number of keys, the loaded flag and the state of the tail together
 * decide between rows, skeleton, empty notice and tail.
 */
import { type CSSProperties, useEffect, useRef } from 'react';
import { type Listenable, type ValueListenable, ValueNotifier } from '../../core/notifier';
import { useProvider } from '../../core/use_provider';
import { useRead, useValue } from '../../core/use_value';
import * as StartProviders from '../../data/start_providers';
import { ArriveFade } from '../../motion/arrive_fade';
import { useBusyGrace } from '../../motion/busy_grace';
import { ScrollEdgeFade } from '../../motion/scroll_edge_fade';
import { ChatAvatarImage } from '../../widgets/chat_row/chat_avatar_image';
import { type ChatListDensity, rowHeightOf } from '../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../widgets/chat_row/chat_row_vm';
import { useDuoTopBar } from '../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../widgets/duo/duo_top_bar_motion';
import { useReduceTransparency } from '../../widgets/glass/kelvo_glass';
import { useOverlayHost, useTextScale } from '../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { KelvoListTail } from '../../widgets/rows/list_tail';
import { useTabBarDocked } from '../../widgets/tab_bar/tab_bar_docked';
import * as TabBarGeometry from '../../widgets/tab_bar/tab_bar_geometry';
import { useTabScrollTop } from '../../widgets/tab_bar/tab_scroll_top';
import { ChatListBar, ChatListHead, LandscapeHead } from './chat_list_head';
import styles from './chat_list_page.module.css';
import { ChatListSkeleton, NoChats } from './chat_list_placeholders';
import * as ChatListProviders from './chat_list_providers';
import { ChatListDensityButton } from './density/density_button';
import { ChatListRows } from './rows/chat_list_rows';
import { useRowActions } from './rows/use_row_actions';
import { useRowMenu } from './rows/use_row_menu';
import { usePaging, useRowViewport } from './rows/use_row_viewport';

/**
 * Serves twice: as the height given to the bar's layout, and as the scroll distance after which
 * the bar counts as collapsed.
 */
const barHeight = 44;
const topBar = { barHeight, normalRightPad: 12 };
/**
 * Stands outside the component so that a page without searchQuery gets the same notifier on each
 * render, not a new one to subscribe to.
 */
const closedSearch = new ValueNotifier<string | undefined>(undefined);

export interface ChatListPageProps {
  onOpenChat: (row: ChatRowVm) => void;
  onSearch: () => void;
  /** On pads, what is searched for in the pane beside the list; undefined while that is closed. */
  searchQuery?: ValueListenable<string | undefined>;
  /** The member tapped the tab of the open list. */
  scrollToTopSignal: Listenable;
  /** The list stands beside another pane. */
  padMode?: boolean;
  /** On pads; phones always show full rows. */
  density?: ChatListDensity;
  /**
   * The density button appears only on pads, and only when both this and onPickDensity are given.
   */
  onCycleDensity?: () => void;
  onPickDensity?: (density: ChatListDensity) => void;
}

/** The member's conversations, the first thing that the app shows. */
export function ChatListPage({
  onOpenChat,
  onSearch,
  searchQuery = closedSearch,
  scrollToTopSignal,
  padMode = false,
  density: padDensity = 'full',
  onCycleDensity,
  onPickDensity,
}: ChatListPageProps) {
  const controller = useProvider(ChatListProviders.controller);
  const channelWindow = useProvider(StartProviders.channelWindow);
  // Without padMode the density prop has no effect, so a stored pad density cannot reach a phone.
  const density = padMode ? padDensity : 'full';
  const frame = useOverlayFrame();
  const landscape = !padMode && frame.compactLandscape;
  // Called in landscape too, since hooks must run in the same order on each render; the two lines
  // below then take their numbers from the frame instead.
  const bar = useDuoTopBar(topBar);
  const barTop = landscape ? frame.top : bar.barTop;
  // In landscape the head is 52 high: with frame.top at 20 the bar ends at 72. The same edge
  // bounds the fade, the scroll padding, the viewport and the landscape spacer, so these must
  // change together.
  const barBottom = landscape ? barTop + 52 : bar.contentTop;

  const scroller = useRef<HTMLDivElement>(null);
  const rows = useRef<HTMLDivElement>(null);
  const rowHeight = rowHeightOf(density, useTextScale());
  // Must come before the collapse, the paging and the rows, which all read this one object. The
  // row height follows density and text scale, and has to match what the rows really take up.
  const viewport = useRowViewport(scroller, rows, rowHeight, barBottom);
  // At an offset of exactly 44 the bar is not collapsed yet; at 45 it is.
  const collapsed = useRead(viewport.changes, () => viewport.offset > barHeight);
  usePaging(viewport, channelWindow, controller);
  // The signal does more than scroll: the window may begin further down than the newest
  // conversations, so its top is asked for as well.
  useTabScrollTop(scroller, scrollToTopSignal, () => {
    // When it fails, the pages above come one by one.
    channelWindow.loadTop().catch(() => {});
  });
  const loaded = useValue(controller.loaded);
  const empty = useRead(controller.keys, () => controller.keys.value.length === 0);
  const { tail } = useValue(channelWindow.state);
  // What has failed is told where the rows would be, and not below the screen.
  const waiting = useBusyGrace(empty && !loaded && tail !== 'failed');
  useFirstScreen(loaded);
  // The open swipe is kept in the controller and not in a row, so it would outlast the change to a
  // density whose rows do not show it.
  useEffect(() => {
    // What was swiped open would stay open unseen.
    if (density !== 'full') controller.openSwipe.value = undefined;
  }, [controller, density]);

  const cache = useProvider(StartProviders.attachmentCache);
  // Rows and row menu draw avatars through this one function, and so from the same cache.
  const picture = (avatar: string) => <ChatAvatarImage cache={cache} avatar={avatar} />;
  const onAction = useRowActions(controller);
  const onMenu = useRowMenu({ density, picture });
  const solid = useReduceTransparency();
  const docked = useTabBarDocked();
  const bottomReserve = useBottomReserve(density, docked);
  // An empty list that is loaded shows the notice only when the tail is 'none'; with another tail
  // the tail speaks alone. The fade's token joins density and waiting, as in "compact true", so it
  // changes when either does. Bar and landscape head stand outside the scroller and do not move
  // with it; in landscape an empty block of barBottom height keeps the first row clear of the
  // head.
  return (
    <div className={styles.page} style={{ '--bar-top': `${barTop}px` } as CSSProperties}>
      <ScrollEdgeFade
        scroller={scroller}
        bandHeight={barBottom}
        fadeHeight={16}
        reduceTransparency={solid}
        className={styles.frame}
      >
        <div
          ref={scroller}
          className={styles.scroller}
          // What gets the focus is scrolled clear of both bars.
          style={{ scrollPaddingBlock: `${barBottom}px ${bottomReserve}px` }}
        >
          {landscape ? (
            <div style={{ height: barBottom }} />
          ) : (
            <ChatListHead density={density} query={searchQuery} onSearch={onSearch} />
          )}
          <ArriveFade arrive={false} token={`${density} ${waiting}`}>
            <ChatListRows
              ref={rows}
              controller={controller}
              channelWindow={channelWindow}
              viewport={viewport}
              density={density}
              picture={picture}
              whenEmpty={
                loaded
                  ? tail === 'none' && <NoChats density={density} />
                  : waiting && <ChatListSkeleton density={density} />
              }
              onOpen={onOpenChat}
              onAction={onAction}
              onMenu={padMode ? onMenu : undefined}
            />
          </ArriveFade>
          {tail !== 'none' && (
            <KelvoListTail
              failed={tail === 'failed'}
              narrow={density === 'avatar'}
              onRetry={() => void channelWindow.retryMore()}
            />
          )}
          <div style={{ height: bottomReserve }} />
        </div>
      </ScrollEdgeFade>
      {density === 'avatar' && !docked && (
        <div className={styles.bottomFade} data-testid="avatar-bottom-fade" />
      )}
      {landscape ? (
        <LandscapeHead query={searchQuery} onSearch={onSearch} />
      ) : (
        <DuoTopBarMotion layout={bar}>
          <ChatListBar density={density} collapsed={collapsed}>
            {padMode && onCycleDensity && onPickDensity && (
              <ChatListDensityButton
                density={density}
                onCycle={onCycleDensity}
                onPick={onPickDensity}
              />
            )}
          </ChatListBar>
        </DuoTopBarMotion>
      )}
    </div>
  );
}

/** The time from the launch to here is measured once. */
function useFirstScreen(loaded: boolean): void {
  const pageTiming = useProvider(StartProviders.pageTiming);
  // Effects run after the commit, so the page has been rendered with the loaded list by the time
  // the call is made. While loaded is false nothing is reported.
  useEffect(() => {
    if (loaded) pageTiming.firstScreen();
  }, [pageTiming, loaded]);
}

/** What stays free after the last row, for the tab bar. */
function useBottomReserve(density: ChatListDensity, docked: boolean): number {
  const metrics = useValue(useOverlayHost().metrics);
  // Full rows, and any density beside a docked tab bar, take the shared reserve; only the narrower
  // densities over an undocked bar go on to the sum below.
  if (docked || density === 'full') return TabBarGeometry.listBottomReserve(metrics, docked);
  // The first 20 of the bottom inset are not counted. An inset of 34 leaves 14, so avatars reserve
  // 102 and compact rows 110; an inset of 0 is held at 0 and gives 88 and 96.
  const covered = Math.max(0, metrics.viewPadding.bottom - 20);
  return covered + (density === 'avatar' ? 88 : 96);
}
