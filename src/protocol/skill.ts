import {
  flag,
  inline,
  integer,
  listedOnlyIf,
  listOf,
  optional,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asText } from '../core/wire_json';

export const SkillUsageSummaryView = record({
  readCount: integer(),
  lastReadAtMs: integer(),
  lastAgentId: text(),
  lastAgentName: optionalText(),
  agentCount: integer(),
});
export type SkillUsageSummaryView = RecordOf<typeof SkillUsageSummaryView>;

/** A package of instructions that agents can read. */
export const SkillItemView = listedOnlyIf(
  record({
    /** The name of the skill's folder. */
    dirName: text(),
    name: reads((name, skill) => asText(name) ?? asText(skill.dirName) ?? ''),
    description: text(),
    /** "machine" for all agents of the member's machine, "agent" for one, or "builtin". */
    level: text('machine'),
    /** The folder's path. */
    location: text(),
    agentId: optionalText(),
    agentName: optionalText(),
    disableModelInvocation: flag(),
    /** Uninstalled, and kept in the archive. */
    archived: flag(),
    usage: optional(SkillUsageSummaryView),
  }),
  (skill) => skill.dirName !== '',
);
export type SkillItemView = RecordOf<typeof SkillItemView>;

/** Says which installed skill is meant. */
export interface SkillLocator {
  readonly dirName: string;
  readonly level: string;
  readonly agentId?: string;
}

export function locatorOf({ dirName, level, agentId }: SkillItemView): SkillLocator {
  return { dirName, level, agentId };
}

export const SkillListResult = record({
  skills: listOf(SkillItemView),
  /** Problems that the server found while listing. */
  diagnostics: textList(),
  nextCursor: optionalText(),
});
export type SkillListResult = RecordOf<typeof SkillListResult>;

export const SkillDetailView = record({
  item: inline(SkillItemView),
  /** The instructions. */
  content: text(),
  diagnostics: textList(),
});
export type SkillDetailView = RecordOf<typeof SkillDetailView>;

/** How one agent uses a skill. */
export const SkillUsageStatView = record({
  agentId: text(),
  agentName: optionalText(),
  readCount: integer(),
  lastReadAtMs: integer(),
});
export type SkillUsageStatView = RecordOf<typeof SkillUsageStatView>;
