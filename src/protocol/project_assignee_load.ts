import { integer, type RecordOf, record, text } from '../core/record';
import { asMap } from '../core/wire_json';

/** How busy one member is. */
export const AssigneeLoad = record({
  memberId: text(),
  inProgress: integer(),
  queued: integer(),
});
export type AssigneeLoad = RecordOf<typeof AssigneeLoad>;

/** How busy the members of a project are, by member id. */
export type ProjectAssigneeLoad = ReadonlyMap<string, AssigneeLoad>;

export function assigneeLoadFromJson(value: unknown): ProjectAssigneeLoad {
  const items = AssigneeLoad.listFromJson(asMap(value)?.items);
  return new Map(items.map((load) => [load.memberId, load]));
}

/** The member's load; who is not listed has none. */
export function loadOf(loads: ProjectAssigneeLoad, memberId: string): AssigneeLoad {
  return loads.get(memberId) ?? AssigneeLoad.of({ memberId });
}
