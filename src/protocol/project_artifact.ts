import { asFileName } from '../core/file_name';
import {
  flag,
  from,
  listedOnlyIf,
  listOf,
  optionalIf,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asMap, asText, intOr } from '../core/wire_json';

export const ProjectArtifactImage = listedOnlyIf(
  record({
    attachmentId: text(),
    url: text(),
    width: optionalInteger(),
    height: optionalInteger(),
  }),
  (image) => image.url !== '',
);
export type ProjectArtifactImage = RecordOf<typeof ProjectArtifactImage>;

/** Something that a task delivered. */
export const ProjectArtifact = listedOnlyIf(
  record({
    /** "commit" or "image". */
    kind: text(),
    name: reads((name) => asFileName(name) ?? ''),
    note: optionalText(),
    images: listOf(ProjectArtifactImage),
    count: optionalInteger(),
    url: optionalText(),
    path: optionalText(),
    commit: optionalText(),
    /** Whether it lies on the member's own computer, where the server names one. */
    mine: from(
      'host',
      reads((value) => {
        const host = asMap(value);
        return host && host.mine === true;
      }),
    ),
    hostName: from(
      'host',
      reads((host) => asText(asMap(host)?.name)),
    ),
    /** Can be opened on a phone. */
    mobileOpenable: flag(),
  }),
  (artifact) => artifact.name !== '',
);
export type ProjectArtifact = RecordOf<typeof ProjectArtifact>;

/** What a mission delivered: at least one thing. */
export const MissionArtifacts = record({
  source: text('tasks'),
  items: listOf(ProjectArtifact),
  /** All of them; the items may be fewer. */
  total: reads((total, { items }) =>
    Math.max(intOr(total, 0), ProjectArtifact.listFromJson(items).length),
  ),
});
export type MissionArtifacts = RecordOf<typeof MissionArtifacts>;

export const missionArtifacts = optionalIf(MissionArtifacts, ({ items }) => items.length > 0);
