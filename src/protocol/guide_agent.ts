import { listOf, optionalFlag, optionalText, type RecordOf, record, text } from '../core/record';

/** One of the member's own agents, in short. */
export const GuideAgentLite = record({
  id: text(),
  name: text(),
  /** "active", "deleted" or another word. */
  status: text('active'),
  account: optionalText(),
  avatar: optionalText(),
  builtinRole: optionalText(),
  /** The member's direct chat with the agent. */
  dmChannelId: optionalText(),
  hostDeviceId: optionalText(),
  hostDeviceName: optionalText(),
  hostDeviceOnline: optionalFlag(),
});
export type GuideAgentLite = RecordOf<typeof GuideAgentLite>;

export const MyAgentsPage = record({
  agents: listOf(GuideAgentLite),
  nextCursor: optionalText(),
});
export type MyAgentsPage = RecordOf<typeof MyAgentsPage>;
