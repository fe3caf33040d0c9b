import { useState } from 'react';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import type { ProjectFeedFilter } from './project_feed_controller';

/** How an event came to those that were there: before them, or after them with an older page. */
export type FeedArrival = 'head' | 'tail';

const nothing: ReadonlyMap<string, FeedArrival> = new Map();

/** What came with the last change of the feed. Other events that a filter brings to light were there already. */
export function useFeedArrivals(
  events: readonly ProjectTaskEventView[],
  filter: ProjectFeedFilter,
): ReadonlyMap<string, FeedArrival> {
  const [last, setLast] = useState({ events, filter, arrivals: nothing });
  if (last.events === events && last.filter === filter) return last.arrivals;
  const arrivals = last.events === events ? nothing : arrivalsOf(last.events, events);
  setLast({ events, filter, arrivals });
  return arrivals;
}

function arrivalsOf(
  before: readonly ProjectTaskEventView[],
  after: readonly ProjectTaskEventView[],
): ReadonlyMap<string, FeedArrival> {
  const known = new Set(before.map(({ eventId }) => eventId));
  const firstKnown = after.findIndex(({ eventId }) => known.has(eventId));
  if (firstKnown < 0) return nothing;
  const fresh = after.flatMap(({ eventId }, i) =>
    known.has(eventId) ? [] : [[eventId, i < firstKnown ? 'head' : 'tail'] as const],
  );
  return new Map(fresh);
}
