import { integer, optionalText, type RecordOf, reads, record, text } from '../core/record';
import { asBool, asText, type JsonMap } from '../core/wire_json';

/** A project that a direct chat with an agent can be bound to. */
export const DmProjectOption = record({ projectId: text(), name: text() });
export type DmProjectOption = RecordOf<typeof DmProjectOption>;

const optionsOf = (json: JsonMap) => DmProjectOption.listFromJson(json.options);

/** The project that a direct chat with an agent is bound to. */
export const DmProjectSelection = record({
  hasOptions: reads(
    (value, json) => asBool(value) ?? (Array.isArray(json.options) && json.options.length > 0),
  ),
  selected: optionalText(),
  /** Absent in the plain chat. */
  effectiveProjectId: optionalText(),
  effectiveProjectName: reads((value, json) => {
    const { effectiveProjectId } = json;
    return (
      asText(value) ??
      optionsOf(json).find((option) => option.projectId === effectiveProjectId)?.name
    );
  }),
});
export type DmProjectSelection = RecordOf<typeof DmProjectSelection>;

/** The session that a direct chat has for one project. */
export const ProjectBucketSummary = record({
  /** Absent for the plain chat. */
  projectKey: optionalText(),
  lastTs: integer(),
  unreadCount: integer(),
});
export type ProjectBucketSummary = RecordOf<typeof ProjectBucketSummary>;
