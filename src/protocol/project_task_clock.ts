import {
  flag,
  integer,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asInt, asMap } from '../core/wire_json';

/** The working computer is offline. */
export const ProjectTaskHostOffline = record({
  since: integer(),
  deviceName: optionalText(),
});
export type ProjectTaskHostOffline = RecordOf<typeof ProjectTaskHostOffline>;

/** What the coordinator last did about a task's time limit. */
export const ProjectTaskCoordinatorNote = record({
  /** "called", "answered" or "reviewed". */
  kind: text(),
  text: text(),
  /** The coordinator. */
  byId: text(),
  at: integer(),
  /** By how much the limit was extended. */
  extendMinutes: optionalInteger(),
});
export type ProjectTaskCoordinatorNote = RecordOf<typeof ProjectTaskCoordinatorNote>;

/** A task's time limit and the time it has been worked on, as the server last told. */
export const ProjectTaskClock = record({
  limitMinutes: optionalInteger(),
  /** Measured at `workedAt`; grows from there while `clockRunning`. */
  workedMs: optionalInteger(),
  workedAt: optionalInteger(),
  clockRunning: flag(),
  /** "offline", "input", "coordinator" or "alert". */
  pauseKind: optionalText(),
  /** How far past its limit the server judges the task to be. */
  limitLevel: reads((value): 0 | 1 | 2 => {
    const level = asInt(value);
    return level === 1 || level === 2 ? level : 0;
  }),
  hostOffline: optional(ProjectTaskHostOffline),
  /** The limit before it was extended. */
  limitBaseMinutes: optionalInteger(),
  coordinatorNote: optional(ProjectTaskCoordinatorNote),
});
export type ProjectTaskClock = RecordOf<typeof ProjectTaskClock>;

/** By how many milliseconds the task is over its limit at the moment `now`. */
export function overMsAt(clock: ProjectTaskClock, now: number): number {
  const { workedMs, workedAt, clockRunning, limitMinutes } = clock;
  if (workedMs === undefined || limitMinutes === undefined) return 0;
  const sinceThen = clockRunning && workedAt !== undefined ? Math.max(0, now - workedAt) : 0;
  return Math.max(0, workedMs + sinceThen - limitMinutes * 60_000);
}

/** Where the time of a task or a mission went. */
export const ProjectTimeLedger = record({
  /**
   * Milliseconds of each phase: "queued", "working", "input", "coordinator", "alert", "resource",
   * "wait", "offline" or "release".
   */
  rows: reads<ReadonlyMap<string, number>>((value) => {
    const rows = new Map<string, number>();
    for (const [phase, spent] of Object.entries(asMap(value) ?? {})) {
      const ms = asInt(spent);
      if (ms !== undefined) rows.set(phase, ms);
    }
    return rows;
  }),
  totalMs: integer(),
  /** When the rows were measured. */
  at: integer(),
  /** The phase that goes on: its row grows from `at`. */
  live: optionalText(),
});
export type ProjectTimeLedger = RecordOf<typeof ProjectTimeLedger>;
