import {
  flag,
  integer,
  optionalListOf,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../core/record';
import { envelope } from './envelope';

/** Something that an agent remembers. */
export const MemoryEntryView = record({
  id: text(),
  content: text(),
  createdAt: integer(),
  category: optionalText(),
  /** The conversation that the memory comes from. */
  sourceChannelName: optionalText(),
  aboutUserId: optionalText(),
});
export type MemoryEntryView = RecordOf<typeof MemoryEntryView>;

/** A line in an agent's diary. */
export const MemoryDiaryEntryView = record({
  at: integer(),
  /** What gave rise to the entry. */
  trigger: text(),
  text: text(),
});
export type MemoryDiaryEntryView = RecordOf<typeof MemoryDiaryEntryView>;

/** The answer to a memory command, matched by its request id. */
export const ClientMemoryResultEnvelope = envelope('memory.result', {
  ok: flag(),
  error: optionalText(),
  code: optionalText(),
  entries: optionalListOf(MemoryEntryView),
  diaryEntries: optionalListOf(MemoryDiaryEntryView),
  nextCursor: optionalText(),
});
export type ClientMemoryResultEnvelope = RecordOf<typeof ClientMemoryResultEnvelope>;
