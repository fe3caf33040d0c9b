import { optionalText, type RecordOf, record, text } from '../core/record';

/** A person or agent whom a reply names, under the member's id. */
export const ProjectPeopleRef = record({
  name: text(),
  avatar: optionalText(),
  /** "user" or "agent". */
  memberType: text('user'),
  ownerName: optionalText(),
});
export type ProjectPeopleRef = RecordOf<typeof ProjectPeopleRef>;
