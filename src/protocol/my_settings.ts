import {
  integer,
  listedOnlyIf,
  listOf,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asInt, asMap, asMapList, asText, intOr } from '../core/wire_json';

/** How many things wait for the member. */
export const MeBadges = record({
  friendPending: integer(),
  /** Join requests by organisation id. */
  orgPending: reads(
    (value): ReadonlyMap<string, number> =>
      new Map((asMapList(value) ?? []).map(({ orgId, n }) => [asText(orgId) ?? '', intOr(n, 0)])),
  ),
});
export type MeBadges = RecordOf<typeof MeBadges>;

export const MyAutoCompactAgentItem = listedOnlyIf(
  record({
    agentId: text(),
    name: text(),
    avatar: optionalText(),
    /** The agent's own percentage. */
    autoCompactPct: integer(),
  }),
  ({ agentId }) => agentId !== '',
);
export type MyAutoCompactAgentItem = RecordOf<typeof MyAutoCompactAgentItem>;

/** How full the context of the member's agents may get before it is compacted. */
export const MyAutoCompactView = record({
  defaultPct: integer(80),
  /** Agents with a percentage of their own; one page of them. */
  agents: listOf(MyAutoCompactAgentItem),
  nextCursor: optionalText(),
});
export type MyAutoCompactView = RecordOf<typeof MyAutoCompactView>;

/** Whether a promotion code can still be bound to the account. */
export type PromoBackfillView =
  | { readonly state: 'open'; readonly deadline: number | undefined }
  | { readonly state: 'bound'; readonly code: string }
  | { readonly state: 'hidden' };

export function promoBackfillFromJson(value: unknown): PromoBackfillView {
  const json = asMap(value);
  switch (json?.state) {
    case 'open':
      return { state: 'open', deadline: asInt(json.deadline) };
    case 'bound':
      return { state: 'bound', code: asText(json.code) ?? '' };
    default:
      return { state: 'hidden' };
  }
}

/** The member's note about the local environment, for agents that work on projects. */
export const ProjectLocalEnvView = record({
  localEnvPrompt: optionalText(),
  updatedAt: optionalInteger(),
});
export type ProjectLocalEnvView = RecordOf<typeof ProjectLocalEnvView>;
