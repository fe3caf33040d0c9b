import {
  flag,
  integer,
  listOf,
  optionalFlag,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../core/record';
import type { ProjectPage } from './page';
import type { ProjectTaskView } from './project_task';
import { inputOptions } from './project_task_input';

/** Something that happened to a task. */
export const ProjectTaskEventView = record({
  eventId: text(),
  taskId: text(),
  /**
   * "created", "queued", "started", "completed", "cancelled", "reopened", "execAlert",
   * "execRecovered", "inputRequested", "inputReplied", "inputEscalated", "overLimit",
   * "limitChanged", "limitReviewed", "noteAdded", "edited", "reassigned", "held" or "released".
   */
  event: text(),
  taskTitle: text(),
  actorId: text(),
  actorName: text(),
  actorAvatar: optionalText(),
  /** "user" or "agent". */
  actorType: text('user'),
  queuePosition: optionalInteger(),
  summaryPreview: optionalText(),
  /** Started by the queue, not by a person. */
  autoStarted: optionalFlag(),
  redispatchCount: optionalInteger(),
  question: optionalText(),
  /** Who was asked. */
  inputTargetName: optionalText(),
  replyText: optionalText(),
  limitMinutes: optionalInteger(),
  limitLevel: optionalInteger(),
  inputOptions,
  /** The chosen option. */
  optionLabel: optionalText(),
  routeKind: optionalText(),
  note: optionalText(),
  causeTaskId: optionalText(),
  durationMs: optionalInteger(),
  changedFields: optionalText(),
  fromId: optionalText(),
  targetId: optionalText(),
  ts: integer(),
});
export type ProjectTaskEventView = RecordOf<typeof ProjectTaskEventView>;

export const ProjectEventPage = record({
  events: listOf(ProjectTaskEventView),
  hasMore: flag(),
  nextCursor: optionalText(),
});
export type ProjectEventPage = RecordOf<typeof ProjectEventPage>;

/** A task with its activity, as far as that is loaded. */
export interface ProjectTaskSnapshot {
  readonly task: ProjectTaskView;
  /** Oldest first; absent when none could be loaded. */
  readonly events: readonly ProjectTaskEventView[] | undefined;
  /** Leads to the next older page. */
  readonly nextCursor: string | undefined;
}

type LoadedEvents = Pick<ProjectTaskSnapshot, 'events' | 'nextCursor'>;

/** The newest page of events and, where it reaches back to them, the older ones that were loaded before. */
export function eventsOf(
  page: ProjectPage<ProjectTaskEventView> | undefined,
  known: LoadedEvents = { events: undefined, nextCursor: undefined },
): LoadedEvents {
  if (!page) return { events: known.events, nextCursor: known.nextCursor };
  const events = page.items.toReversed();
  const before = known.events ?? [];
  const older = before.findIndex(({ eventId }) => eventId === events[0]?.eventId);
  if (older < 1) return { events, nextCursor: page.nextCursor };
  return { events: [...before.slice(0, older), ...events], nextCursor: known.nextCursor };
}

/** The snapshot with an older page of events, which the server lists newest first. */
export function withMoreEvents(
  snapshot: ProjectTaskSnapshot,
  page: ProjectPage<ProjectTaskEventView>,
): ProjectTaskSnapshot {
  const known = snapshot.events ?? [];
  const seen = new Set(known.map((event) => event.eventId));
  const older = page.items.toReversed().filter((event) => {
    if (seen.has(event.eventId)) return false;
    seen.add(event.eventId);
    return true;
  });
  return { ...snapshot, events: [...older, ...known], nextCursor: page.nextCursor };
}
