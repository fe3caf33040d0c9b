/*
 * Reads a project's summary of today and patches it into the project's home feed, soon after news
 * and at each local midnight while the home is watched. Three maps keyed by project hold the
 * midnight timer, the news timer and the latest request. Both timers lead to `refresh`, which does
 * nothing unless the home is watched and already has a summary.
 */
import { untilTomorrow } from '../../core/time_stamp_util';
import { type ProjectHome, type ProjectTodayView, withToday } from '../../protocol/project';
import type { SharedFeed } from './shared_feed';

interface TodayCall {
  getProjectToday(today: {
    projectId: string;
    dayStart: number;
    signal: AbortSignal;
  }): Promise<ProjectTodayView>;
}

const newsDelay = 2000;

/** The last local midnight, in epoch milliseconds. */
export function dayStart(now = new Date()): number {
  // Built from the calendar date, not by subtracting hours, so it also holds on days when the
  // clocks change.
  return new Date(now.getFullYear(), now.getMonth(), now.getDate()).getTime();
}

/** Keeps the summary of today up to date in the projects that somebody looks at. */
export class ProjectDays {
  readonly #client: TodayCall;
  readonly #homeOf: (projectId: string) => SharedFeed<ProjectHome> | undefined;
  readonly #midnights = new Map<string, ReturnType<typeof setTimeout>>();
  readonly #news = new Map<string, ReturnType<typeof setTimeout>>();
  readonly #requests = new Map<string, AbortController>();

  constructor(
    client: TodayCall,
    homeOf: (projectId: string) => SharedFeed<ProjectHome> | undefined,
  ) {
    this.#client = client;
    this.#homeOf = homeOf;
  }

  async refresh(projectId: string): Promise<void> {
    const home = this.#homeOf(projectId);
    if (!home?.isWatched || !home.value?.today) return;
    // A newer request replaces the one on its way, whose answer is then ignored.
    this.#requests.get(projectId)?.abort();
    const request = new AbortController();
    this.#requests.set(projectId, request);
    const { signal } = request;
    try {
      const fresh = await this.#client.getProjectToday({ projectId, dayStart: dayStart(), signal });
      if (signal.aborted) return;
      home.patch((value) => {
        // Times are compared only within one day: a summary from 10:02 does not replace one from
        // 10:05, but one with another day start does in any case.
        const isOlder = value.today?.dayStart === fresh.dayStart && value.today.at > fresh.at;
        return isOlder ? value : withToday(value, fresh);
      });
    } catch {
      // The next news or midnight brings it.
    } finally {
      // A replaced request must not remove the entry of its successor.
      if (this.#requests.get(projectId) === request) this.#requests.delete(projectId);
    }
  }

  /** Something of today changed; more may follow. */
  refreshSoon(projectId: string): void {
    // Further news does not restart the timer: news at 0, 0.5 and 1.9 seconds leads to one refresh
    // at 2 seconds.
    if (this.#news.has(projectId)) return;
    const timer = setTimeout(() => {
      this.#news.delete(projectId);
      void this.refresh(projectId);
    }, newsDelay);
    this.#news.set(projectId, timer);
  }

  /** The whole home is read again, today with it. */
  forgetNews(projectId: string): void {
    clearTimeout(this.#news.get(projectId));
    this.#news.delete(projectId);
  }

  /** Waits for the next day as long as somebody looks. */
  watchMidnight(projectId: string): void {
    if (this.#midnights.has(projectId)) return;
    const timer = setTimeout(() => {
      // Removed first, or the call below would find the entry and set no timer for the next
      // midnight. If nobody watches, the chain ends here until `watchMidnight` is called again.
      this.#midnights.delete(projectId);
      if (!this.#homeOf(projectId)?.isWatched) return;
      void this.refresh(projectId);
      this.watchMidnight(projectId);
    }, untilTomorrow());
    this.#midnights.set(projectId, timer);
  }

  leaveMidnight(projectId: string): void {
    clearTimeout(this.#midnights.get(projectId));
    this.#midnights.delete(projectId);
  }

  clear(): void {
    for (const timer of [...this.#midnights.values(), ...this.#news.values()]) clearTimeout(timer);
    for (const request of this.#requests.values()) request.abort();
    this.#midnights.clear();
    this.#news.clear();
    this.#requests.clear();
  }
}
