import {
  integer,
  listedOnlyIf,
  optionalFlag,
  optionalListOf,
  optionalText,
  optionalTextList,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';

/** How many items run: a whole number from 1 on, else 0. */
const runningCount = reads((value) => (Number.isInteger(value) ? Math.max(0, Number(value)) : 0));

/** How many items of one kind of background work run. */
export const PresenceBackgroundTotal = listedOnlyIf(
  record({ kind: text(), count: runningCount }),
  ({ kind, count }) => kind !== '' && count > 0,
);
export type PresenceBackgroundTotal = RecordOf<typeof PresenceBackgroundTotal>;

/** Background work in one channel. */
export const PresenceBackgroundWork = listedOnlyIf(
  record({ channelId: text(), kind: text(), count: runningCount, startedAt: integer() }),
  ({ channelId, kind, count, startedAt }) =>
    channelId !== '' && kind !== '' && count > 0 && startedAt > 0,
);
export type PresenceBackgroundWork = RecordOf<typeof PresenceBackgroundWork>;

export const AgentPresenceStatus = record({
  /** "online", "executing", "disabled", "offline" or another word of the server. */
  state: text('offline'),
  detail: optionalText(),
  anyBusy: optionalFlag(),
  busyChannelIds: optionalTextList(),
  backgroundTotals: optionalListOf(PresenceBackgroundTotal),
  backgroundWork: optionalListOf(PresenceBackgroundWork),
});
export type AgentPresenceStatus = RecordOf<typeof AgentPresenceStatus>;
