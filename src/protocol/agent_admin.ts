import {
  flag,
  inline,
  listedOnlyIf,
  listOf,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asInt, asMap } from '../core/wire_json';
import type { ClientMemoryResultEnvelope, MemoryDiaryEntryView, MemoryEntryView } from './memory';
import { SkillItemView } from './skill';
import { UserCard } from './user_card';

/** A job that an agent has set itself for later. */
export const AgentCronJobView = record({
  jobId: text(),
  /** "delay" for a job that runs once, "recurring" for one that repeats. */
  kind: text('delay'),
  /** What the agent is told when the job is due. */
  text: text(),
  notify: flag(true),
  enabled: flag(true),
  /** The schedule of a recurring job. */
  cron: optionalText(),
  runAtMs: optionalInteger(),
  nextRunAtMs: optionalInteger(),
  lastRunAtMs: optionalInteger(),
  channelName: optionalText(),
});
export type AgentCronJobView = RecordOf<typeof AgentCronJobView>;

/** A skill as it applies to one agent. */
export const EffectiveSkill = listedOnlyIf(
  record({
    skill: inline(SkillItemView),
    /** The levels of skills of the same name that this one hides. */
    shadowedLevels: textList(),
    readCount: reads((_, { usage }) => asInt(asMap(usage)?.readCount) ?? 0),
  }),
  ({ skill }) => skill.dirName !== '',
);
export type EffectiveSkill = RecordOf<typeof EffectiveSkill>;

export const AgentSkillPage = record({
  skills: listOf(EffectiveSkill),
  total: reads((total, { skills }) => asInt(total) ?? EffectiveSkill.listFromJson(skills).length),
  nextCursor: optionalText(),
});
export type AgentSkillPage = RecordOf<typeof AgentSkillPage>;

export const AgentFriendView = record({ user: inline(UserCard) });
export type AgentFriendView = RecordOf<typeof AgentFriendView>;

export const AgentFriendsPage = record({
  friends: listOf(AgentFriendView),
  nextCursor: optionalText(),
});
export type AgentFriendsPage = RecordOf<typeof AgentFriendsPage>;

/** How a memory command went. */
export interface MemoryCmdResult {
  /** The command did not leave the device. */
  readonly unsent: boolean;
  /** No answer came in time. */
  readonly timedOut: boolean;
  readonly ok: boolean;
  readonly code: string | undefined;
  readonly error: string | undefined;
  readonly entries: readonly MemoryEntryView[];
  readonly diaryEntries: readonly MemoryDiaryEntryView[];
  readonly nextCursor: string | undefined;
}

export function memoryCmdResultOf(answer: ClientMemoryResultEnvelope): MemoryCmdResult {
  const { ok, code, error, entries = [], diaryEntries = [], nextCursor } = answer;
  return { unsent: false, timedOut: false, ok, code, error, entries, diaryEntries, nextCursor };
}
