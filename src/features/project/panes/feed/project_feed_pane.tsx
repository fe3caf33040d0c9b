/*
 * Renders the event feed of a project: it owns one controller, starts it after mounting and lets
 * the controller's phase choose between failure zone, skeleton and list. List, toolbar and tail
 * row all read the same controller, so a picked filter or a newly loaded page reaches them without
 * state passed between them. What is shown is worked out anew on each render from the loaded
 * events and the filter; filtering and grouping never change what is loaded.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useToday } from '../../../../core/use_today';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { SkeletonSwap } from '../../../../motion/skeleton';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { ProjectPaneProps } from '../../detail/project_panes';
import { ProjectPopupButton, useProjectPopupMenu } from '../../menus/project_popup_menu';
import {
  filtered,
  groupByDay,
  ProjectFeedController,
  type ProjectFeedFilter,
} from './project_feed_controller';
import styles from './project_feed_pane.module.css';
import { ProjectFeedRow } from './project_feed_row';
import { ProjectFeedTailRow } from './project_feed_tail_row';
import { useFeedActors } from './use_feed_actors';
import { useFeedArrivals } from './use_feed_arrivals';

/** What happened in the project, the newest first. */
export function ProjectFeedPane({ controller }: ProjectPaneProps) {
  const { projectId } = controller;
  const client = useProvider(DataProviders.restClient);
  const news = useProvider(DataProviders.projectNews);
  const reads = useProvider(DataProviders.steadyReads);
  // The constructor only subscribes to the news; nothing is fetched until the effect below calls
  // start.
  const feed = useOwned(
    () =>
      new ProjectFeedController({
        projectId,
        // The controller leaves the cursor out for the newest page and passes on the last page's
        // nextCursor for older ones.
        loadPage: (cursor) => client.pageProjectEvents(projectId, cursor),
        news,
        reads,
      }),
  );
  // start acts only while the phase is 'loading', and its read joins a first load that is still
  // under way.
  useEffect(() => feed.start(), [feed]);
  const phase = useValue(feed.phase);
  // Only a first load sets this phase. A failed merge of news leaves the list standing, and a
  // failed older page shows in the tail row. The phase does not go back to 'loading' on a retry,
  // so this zone stays until the retry succeeds.
  if (phase === 'failed') {
    return (
      <div data-testid="pfd-fail">
        <ContactsStateZone
          failed
          icon={<KelvoLineIcon kind="alert" size={28} />}
          title="动态没能载入"
          text="网络或服务暂时不可用。重试不会改动任何内容。"
          top={56}
          onRetry={() => feed.retry()}
        />
      </div>
    );
  }
  return (
    <SkeletonSwap loading={phase === 'loading'} skeleton={<Skeleton />}>
      <Feed feed={feed} controller={controller} />
    </SkeletonSwap>
  );
}

/** From so many events on, each day has a heading. */
const fewestForDays = 6;

/**
 * The hooks stand before the early return, since their order must be the same on every render.
 */
function Feed({
  feed,
  controller: { projectId, members, slot },
}: {
  feed: ProjectFeedController;
  controller: ProjectDetailController;
}) {
  const events = useValue(feed.events);
  const filter = useValue(feed.filter);
  // It gets the unfiltered events, so that a row which a filter brings back does not count as
  // newly arrived.
  const arrivals = useFeedArrivals(events, filter);
  const actorOf = useFeedActors(members);
  const today = useToday();
  // This asks whether anything is loaded at all; a filter that matches nothing is handled further
  // down with its own text.
  if (events.length === 0) {
    return (
      <div data-testid="pfd-empty">
        <ContactsStateZone
          icon={<KelvoLineIcon kind="activity" size={28} />}
          title="还没有动态"
          text="任务的创建、开工、完成都会出现在这里。"
          top={56}
        />
      </div>
    );
  }
  const shown = filtered(events, filter);
  // The limit counts the rows left after filtering: of 40 loaded events, 5 alerts stand without
  // headings and 6 with them. Crossing it moves the rows into or out of sections, which mounts
  // them anew.
  const hasDays = shown.length >= fewestForDays;
  // The index comes from the map that calls this. Within a day it starts at 0 again, so the first
  // row under each heading has no divider.
  const rowOf = (event: ProjectTaskEventView, i: number) => (
    <ProjectFeedRow
      key={event.eventId}
      projectId={projectId}
      event={event}
      actor={actorOf(event)}
      grouped={hasDays}
      divided={i > 0}
      arrival={arrivals.get(event.eventId)}
    />
  );
  // The count covers all loaded events, whatever the filter. The tail row is tied to 'all' because
  // older pages are fetched unfiltered and might add no visible row. groupByDay joins neighbours
  // only, so the section keys stay unique as long as the events of a day stand together.
  return (
    <>
      <Toolbar feed={feed} count={events.length} onFilter={() => slot.beginAnew()} />
      {shown.length === 0 && (
        <div data-testid="pfd-none">
          <ContactsStateZone
            icon={<KelvoLineIcon kind="activity" size={28} />}
            title="当前筛选下没有动态"
            text="只在已载入的动态里筛选。切回「全部」可以加载更早的动态。"
            top={56}
          />
        </div>
      )}
      {hasDays
        ? groupByDay(shown, new Date(today)).map(({ key, title, events: ofDay }) => (
            <section key={key} data-testid={`pfd-day-${key}`}>
              <h3 className={styles.day} data-testid={`pfd-dayhead-${key}`}>
                {title}
              </h3>
              {ofDay.map(rowOf)}
            </section>
          ))
        : shown.map(rowOf)}
      {filter === 'all' && <ProjectFeedTailRow feed={feed} />}
    </>
  );
}

/**
 * The Record type demands a label for a new filter, but the menu in Toolbar has its own list,
 * which must be extended by hand.
 */
const filterLabels: Record<ProjectFeedFilter, string> = {
  all: '全部',
  alert: '异常',
  done: '完成',
};

function Toolbar({
  feed,
  count,
  onFilter,
}: {
  feed: ProjectFeedController;
  count: number;
  onFilter: () => void;
}) {
  const filter = useValue(feed.filter);
  const showMenu = useProjectPopupMenu();
  const choose = async (button: Element) => {
    const picked = await showMenu<ProjectFeedFilter>(button, {
      label: '筛选事件',
      current: filter,
      items: (['all', 'alert', 'done'] as const).map((value) => ({
        value,
        label: filterLabels[value],
        sep: value === 'alert',
        testId: `pfd-menu-${value}`,
      })),
    });
    // The filter is read from the feed again, as it may have changed while the menu was open.
    // Closing the menu without a choice, or picking the current filter, also skips onFilter, so
    // the slot is not begun anew.
    if (!picked || picked === feed.filter.value) return;
    feed.setFilter(picked);
    onFilter();
  };
  return (
    <div className={styles.toolbar} data-testid="pfd-tool">
      <ProjectPopupButton
        label="事件"
        value={filterLabels[filter]}
        semanticLabel={`按事件筛选：${filterLabels[filter]}`}
        onTap={(button) => void choose(button)}
      />
      <span className={styles.loaded}>已载入 {count} 条</span>
    </div>
  );
}

/**
 * The bars hold no text, so the label of the status role is what a screen reader has to go by.
 */
function Skeleton() {
  return (
    <div role="status" aria-label="正在载入动态…">
      <div className={styles.toolbar}>
        <span className={styles.bar} style={{ width: 96, height: 14 }} />
      </div>
      {[200, 150, 200, 150, 200, 150].map((width, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change
        <div key={i} className={styles.ghost}>
          <span className={styles.bar} style={{ width: 28, height: 28 }} />
          <span className={styles.bar} style={{ width, height: 12 }} />
          <span className={styles.bar} style={{ width: 32, height: 10 }} />
        </div>
      ))}
    </div>
  );
}
