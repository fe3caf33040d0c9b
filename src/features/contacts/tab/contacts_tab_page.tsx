/*
 * Builds the tab around one `ContactsList` and one `ScrollOffset`. A scroll or a change of the
 * list leads to `list.want`, which has the friends near the screen loaded, and a new list model
 * renders the sections again. The rail works the other way: a picked letter becomes an offset to
 * jump to. Places are computed from fixed heights and not measured, so what is rendered above the
 * letters must agree with `headHeight` and `letterOffsetOf`.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useNewsOf } from '../../../data/people/use_news_of';
import * as PlatformProviders from '../../../data/platform_providers';
import { useMotionReduce } from '../../../motion/motion_scope';
import { ScrollEdgeFade } from '../../../motion/scroll_edge_fade';
import { SkeletonSwap } from '../../../motion/skeleton';
import { useDuoTopBar } from '../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoListIcon } from '../../../widgets/icons/list_icon';
import { useTextScale } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { TabBarBottomReserve } from '../../../widgets/tab_bar/tab_bar_bottom_reserve';
import { useTabScrollTop } from '../../../widgets/tab_bar/tab_scroll_top';
import { useTabBarRoom } from '../../../widgets/tab_bar/use_tab_bar_room';
import { useOpenFromTab } from '../../side_pane/beside';
import { AddFriendPage } from '../friends/add_friend_page';
import type { ContactsTabProps } from '../open';
import { ContactRowSkeleton } from '../rows/contact_row';
import * as ContactGroupRule from './contact_group_rule';
import { ContactsIndexRail } from './contacts_index_rail';
import { ContactsList, headHeight } from './contacts_list';
import { MyAgents, NewFriendsEntry, OrgRow } from './contacts_rows';
import styles from './contacts_tab_page.module.css';
import { FriendSection } from './friend_section';
import { ScrollOffset } from './scroll_offset';

/**
 * Outside the component, so that the hook gets the same object on every render.
 */
const topBar = { barHeight: 44, normalRightPad: 8 };
/**
 * The small title in the bar appears once the list has scrolled further than this.
 */
const barHeight = 44;

/** The people around the member: organisations, requests, own agents, and friends by their first letter. */
export function ContactsTabPage({ scrollToTopSignal }: ContactsTabProps) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const list = useContactsList();
  // The page itself needs only the letters, for the rail; `Contacts` reads the rest of the model.
  const { groups } = useValue(list.shown);
  const scroller = useRef<HTMLDivElement>(null);
  const scroll = useListScroll(scroller, list);
  useTabScrollTop(scroller, scrollToTopSignal);
  // Read as a yes or no, so that the page renders when the limit is crossed and not on every
  // scroll step: 44 is still open, 45 is collapsed.
  const collapsed = useRead(scroll.changes, () => scroll.offset > barHeight);
  const loaded = useRead(contacts.changes, () => contacts.loaded);
  // `load` tells how the first attempt ended, `loaded` whether there is something to show. A later
  // attempt can succeed while `load` stays at 'failed', which is why the failure is shown only as
  // long as `loaded` is false.
  const load = useLoad();

  const { pad, bottom } = useOverlayFrame();
  const bar = useDuoTopBar(topBar);
  // The rail ends 62 px above `bottom`, and `--covered` is how far the tab bar reaches over that
  // end. A bar 60 high that stands at 20 gives 20 + 60 - 0 - 62 = 18 with a `bottom` of 0; a bar
  // that stays below the end gives 0.
  const tabBar = useTabBarRoom(pad);
  const solid = useReduceTransparency();
  const open = useOpenFromTab();
  const hasRail = !pad && loaded && groups.length > 0;
  return (
    <div className={styles.page} data-rail={hasRail || undefined}>
      <ScrollEdgeFade
        scroller={scroller}
        bandHeight={bar.contentTop}
        reduceTransparency={solid}
        className={styles.frame}
      >
        <div
          ref={scroller}
          className={styles.scroller}
          style={{ '--nav-top': `${bar.contentTop}px` } as React.CSSProperties}
        >
          <div className={styles.underBar} />
          <h1 className={styles.title}>通讯录</h1>
          {load === 'failed' && !loaded ? (
            <ContactsStateZone
              failed
              icon={<KelvoLineIcon kind="alert" size={26} />}
              title="通讯录加载失败"
              top={88}
              onRetry={() => contacts.ensureLoaded()}
            />
          ) : (
            <SkeletonSwap
              loading={!loaded && load === 'running'}
              skeleton={<ContactRowSkeleton rows={8} />}
            >
              {loaded && <Contacts list={list} scroll={scroll} />}
            </SkeletonSwap>
          )}
          <TabBarBottomReserve />
        </div>
      </ScrollEdgeFade>
      <DuoTopBarMotion layout={bar}>
        <div className={styles.bar} data-collapsed={collapsed || undefined}>
          <span className={styles.barTitle} aria-hidden>
            通讯录
          </span>
          <KelvoGlassButton
            label="添加好友"
            icon={
              <span className={styles.add}>
                <KelvoListIcon kind="userPlus" size={22} />
              </span>
            }
            data-testid="contacts-add-friend"
            onClick={() => open('contacts:add-friend', AddFriendPage, {})}
          />
        </div>
      </DuoTopBarMotion>
      {hasRail && (
        <div
          className={styles.rail}
          style={
            {
              top: bar.contentTop + 12,
              bottom: bottom + 62,
              '--covered': `${Math.max(0, tabBar.bottom + tabBar.height - bottom - 62)}px`,
            } as React.CSSProperties
          }
        >
          <ContactsIndexRail
            letters={groups.map(({ letter }) => letter)}
            list={list}
            scroll={scroll}
            onPick={(letter) =>
              scroll.jumpTo(headHeight + ContactGroupRule.letterOffsetOf(list.shown.value, letter))
            }
          />
        </div>
      )}
    </div>
  );
}

/**
 * The parts stand in the order in which `letterOffsetOf` adds them up, after the head. Moving one,
 * or putting another between them, needs the same change there.
 */
function Contacts({ list, scroll }: { list: ContactsList; scroll: ScrollOffset }) {
  // Sections get their rows and their `top` from this one model, so the two belong to the same
  // state.
  const model = useValue(list.shown);
  // The notice for an empty list is in no offset. It needs none, because it shows only when there
  // are no letters below it.
  const { orgs, agents, agentsHaveMore, groups, fresh } = model;
  // `settle` puts an empty set in place of `fresh`, so the effect runs once more and then does
  // nothing. What `afterFrame` returns is the effect's cleanup.
  useEffect(() => {
    // They must have been laid out once to grow from nothing.
    if (fresh.size > 0) return afterFrame(() => list.settle());
  }, [fresh, list]);
  return (
    <>
      {orgs.map((org, i) => (
        <OrgRow key={org.id} org={org} divided={i > 0} />
      ))}
      <NewFriendsEntry divided={orgs.length > 0} />
      <MyAgents agents={agents} hasMore={agentsHaveMore} />
      {ContactGroupRule.isEmpty(model) && <ContactsStateZone title="还没有联系人" top={64} />}
      {groups.map((group) => (
        <FriendSection
          key={group.letter}
          group={group}
          top={headHeight + ContactGroupRule.letterOffsetOf(model, group.letter)}
          fresh={fresh}
          list={list}
          scroll={scroll}
        />
      ))}
    </>
  );
}

function useContactsList(): ContactsList {
  const contacts = useProvider(DataProviders.contactsRepository);
  const myAgents = useProvider(DataProviders.myAgents);
  const lifecycle = useProvider(PlatformProviders.lifecycle).state;
  // Made once and kept: the list holds the friends who are leaving and those just added, and a
  // second one would start without them.
  const list = useOwned(() => new ContactsList({ contacts, myAgents, lifecycle }));
  const reduce = useMotionReduce();
  // `animates` is a plain field, read when the next change arrives. Setting it renders nothing and
  // leaves rows already on their way out alone.
  useEffect(() => {
    list.animates = !reduce;
  }, [list, reduce]);
  return list;
}

/** Follows the scroller, and has the friends loaded that come into view. */
function useListScroll(
  scroller: React.RefObject<HTMLElement | null>,
  list: ContactsList,
): ScrollOffset {
  // The same object for as long as the page is there, as the rail, the sections and the listeners
  // below all hold on to it.
  const [scroll] = useState(() => new ScrollOffset());
  // The scroller is rendered during loading and after a failure too, so attaching it once is
  // enough.
  useLayoutEffect(() => {
    if (scroller.current) return scroll.attach(scroller.current);
  }, [scroll, scroller]);
  const textScale = useTextScale();
  // The sections are laid out in pixels times the text scale, while the list counts in pixels
  // without it. The offset has to know the factor to fit the list's arithmetic.
  useLayoutEffect(() => scroll.follow(textScale), [scroll, textScale]);
  useEffect(() => {
    const want = () => list.want(scroll.offset, scroll.viewHeight);
    // Both are needed: a change in the list can bring unloaded friends into view without any
    // scroll.
    const stops = [scroll.changes.listen(want), list.shown.listen(want)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [scroll, list]);
  return scroll;
}

/** Loads the contacts when the tab is first opened; after a failure they come by themselves, too. */
function useLoad(): 'running' | 'ended' | 'failed' {
  const contacts = useProvider(DataProviders.contactsRepository);
  const approvals = useProvider(DataProviders.orgApprovalRepository);
  const timing = useProvider(DataProviders.pageTiming);
  const reads = useProvider(DataProviders.steadyReads);
  useNewsOf(undefined, () => contacts.ensureLoaded());
  // 'running' from the first render on, before the effect has started anything, so that the
  // skeleton is there at once.
  const [load, setLoad] = useState<'running' | 'ended' | 'failed'>('running');
  useEffect(() => {
    // There may be no mark, hence the `?.` below. A failed load cancels it instead of ending it.
    const mark = timing.begin('contacts.open');
    contacts.ensureLoaded().then(
      () => {
        mark?.end();
        setLoad('ended');
      },
      (error: unknown) => {
        mark?.cancel();
        setLoad('failed');
        void reads.keepTrying(contacts, () => contacts.ensureLoaded(), error);
      },
    );
    // Without them, there are only fewer badges.
    approvals.ensureLoaded().catch(() => {});
  }, [contacts, approvals, timing, reads]);
  return load;
}
