import { daysAgo, weekdayOf } from '../../../../core/calendar_days';
import { type Emitter, type Unsubscribe, ValueNotifier } from '../../../../core/notifier';
import * as TimeStampUtil from '../../../../core/time_stamp_util';
import type { OwnReads } from '../../../../data/link/steady_reads';
import type { ProjectChangeBatch } from '../../../../data/projects/project_news';
import type {
  ProjectEventPage,
  ProjectTaskEventView,
} from '../../../../protocol/project_task_event';

export type ProjectFeedPhase = 'loading' | 'failed' | 'ready';
/** What is known of older events: `none` when there are none. */
export type ProjectFeedTail = 'none' | 'more' | 'loading' | 'failed';
export type ProjectFeedFilter = 'all' | 'alert' | 'done';

type Events = readonly ProjectTaskEventView[];

/** The events of one day, side by side in the feed. */
export interface ProjectFeedDay {
  readonly key: string;
  readonly title: string;
  readonly events: Events;
}

interface FeedSetup {
  readonly projectId: string;
  /** The newest page without a cursor, else the one after it. */
  readonly loadPage: (cursor?: string) => Promise<ProjectEventPage>;
  readonly news: {
    readonly changes: Pick<Emitter<ProjectChangeBatch>, 'listen'>;
    /** The link is back: anything may have happened. */
    readonly resyncs: Pick<Emitter, 'listen'>;
  };
  readonly reads: OwnReads;
}

/** What happened to the tasks of a project: the newest first, as the server lists it, and older events page by page. */
export class ProjectFeedController {
  readonly phase = new ValueNotifier<ProjectFeedPhase>('loading');
  readonly events = new ValueNotifier<Events>([]);
  readonly filter = new ValueNotifier<ProjectFeedFilter>('all');
  readonly tail = new ValueNotifier<ProjectFeedTail>('none');
  readonly #loadPage: FeedSetup['loadPage'];
  readonly #reads: OwnReads;
  readonly #stops: readonly Unsubscribe[];
  #cursor: string | undefined;
  #firstLoad: Promise<void> | undefined;
  /** Moves on with every first load and at the end, which leaves earlier replies behind. */
  #generation = 0;

  constructor({ projectId, loadPage, news, reads }: FeedSetup) {
    this.#loadPage = loadPage;
    this.#reads = reads;
    this.#stops = [
      news.changes.listen(({ projectIds }) => {
        if (projectIds.has(projectId)) this.#follow();
      }),
      news.resyncs.listen(() => this.#follow()),
    ];
  }

  start(): void {
    if (this.phase.value === 'loading') void this.retry();
  }

  /** Loads the first page; `phase` tells what came of it. */
  retry(): Promise<void> {
    return this.#reads.readFor(this, () => {
      this.#firstLoad ??= this.#loadFirst().finally(() => {
        this.#firstLoad = undefined;
      });
      return this.#firstLoad;
    });
  }

  async loadMore(): Promise<void> {
    const cursor = this.#cursor;
    const isReady = this.phase.value === 'ready' && this.tail.value !== 'loading';
    if (cursor === undefined || !isReady) return;
    const generation = this.#generation;
    this.tail.value = 'loading';
    try {
      const page = await this.#loadPage(cursor);
      if (generation !== this.#generation) return;
      const older = this.#unknownOf(page);
      if (older.length > 0) this.events.value = [...this.events.value, ...older];
      this.#endWith(page);
    } catch {
      if (generation === this.#generation) this.tail.value = 'failed';
    }
  }

  setFilter(filter: ProjectFeedFilter): void {
    this.filter.value = filter;
  }

  dispose(): void {
    this.#generation += 1;
    this.#reads.stopTrying(this);
    for (const stop of this.#stops) stop();
    for (const notifier of [this.phase, this.events, this.filter, this.tail]) notifier.dispose();
  }

  #follow(): void {
    if (this.phase.value !== 'ready' || this.#firstLoad) return;
    void this.#reads.readFor(this, () => this.#mergeHead());
  }

  /** Puts what is new before the rest. */
  async #mergeHead(): Promise<void> {
    const generation = this.#generation;
    const page = await this.#loadPage().catch((error: unknown) => {
      if (generation === this.#generation) throw error;
    });
    if (!page || generation !== this.#generation) return;
    const fresh = this.#unknownOf(page);
    // More has happened than fits a page: what lies between would be missing for good.
    const hasGap = page.hasMore && fresh.length === page.events.length;
    if (hasGap || this.events.value.length === 0) this.#beginWith(page);
    else if (fresh.length > 0) this.events.value = [...fresh, ...this.events.value];
  }

  async #loadFirst(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    try {
      const page = await this.#loadPage();
      if (generation !== this.#generation) return;
      this.#beginWith(page);
      this.phase.value = 'ready';
    } catch (error) {
      if (generation !== this.#generation) return;
      this.phase.value = 'failed';
      throw error;
    }
  }

  #beginWith(page: ProjectEventPage): void {
    // A page of older events that is on its way belongs to what was there before.
    this.#generation += 1;
    this.events.value = page.events;
    this.#endWith(page);
  }

  #endWith({ nextCursor, hasMore }: ProjectEventPage): void {
    this.#cursor = nextCursor;
    this.tail.value = hasMore && nextCursor !== undefined ? 'more' : 'none';
  }

  #unknownOf({ events }: ProjectEventPage): Events {
    const known = new Set(this.events.value.map(({ eventId }) => eventId));
    return events.filter(({ eventId }) => !known.has(eventId));
  }
}

const filters: Record<Exclude<ProjectFeedFilter, 'all'>, readonly string[]> = {
  alert: ['execAlert', 'execRecovered'],
  done: ['completed'],
};

export function filtered(events: Events, filter: ProjectFeedFilter): Events {
  return filter === 'all' ? events : events.filter(({ event }) => filters[filter].includes(event));
}

export function groupByDay(events: Events, now: Date): readonly ProjectFeedDay[] {
  const days: { key: string; title: string; events: ProjectTaskEventView[] }[] = [];
  for (const event of events) {
    const key = dayKeyOf(event.ts);
    const last = days.at(-1);
    if (last?.key === key) last.events.push(event);
    else days.push({ key, title: dayTitleOf(event.ts, now), events: [event] });
  }
  return days;
}

function dayKeyOf(ts: number): string {
  return TimeStampUtil.formatDateTime(ts).slice(0, -9);
}

export function dayTitleOf(ts: number, now: Date): string {
  const at = new Date(ts);
  const days = daysAgo(ts, now);
  if (days === 0) return '今天';
  if (days === 1) return '昨天';
  const year = at.getFullYear() === now.getFullYear() ? '' : `${at.getFullYear()}年`;
  return `${year}${at.getMonth() + 1}月${at.getDate()}日 ${weekdayOf(ts)}`;
}

/** Date and time, or `short` only hours and minutes. */
export function timeOf(ts: number, short: boolean): string {
  const full = TimeStampUtil.formatDateTime(ts);
  return short ? full.slice(-8, -3) : full;
}
