import { daysAgo } from '../../../core/calendar_days';
import type { MemoryEntryView } from '../../../protocol/memory';

export interface MemoryDay {
  /** "今天", "昨天", else the date. */
  readonly label: string;
  readonly entries: readonly MemoryEntryView[];
}

/**
 * The memories by the day on which they were made, in the order in which they come. A day that is the same as `before`
 * stays the same object, so that its rows need not render again.
 */
export function memoryDaysOf(
  entries: readonly MemoryEntryView[],
  now: number,
  before: readonly MemoryDay[] = [],
): readonly MemoryDay[] {
  const days = new Map<string, MemoryEntryView[]>();
  for (const entry of entries) {
    const label = dayLabelOf(entry.createdAt, now);
    const day = days.get(label);
    if (day) day.push(entry);
    else days.set(label, [entry]);
  }
  const known = new Map(before.map((day) => [day.label, day]));
  return [...days].map(([label, ofDay]) => {
    const old = known.get(label);
    const isSame =
      old?.entries.length === ofDay.length && ofDay.every((e, i) => e === old.entries[i]);
    return isSame ? old : { label, entries: ofDay };
  });
}

/** A clock that is ahead of ours makes memories of tomorrow: they count as today's. */
export function dayLabelOf(ms: number, now: number): string {
  const at = new Date(ms);
  const today = new Date(now);
  const days = daysAgo(ms, today);
  if (days < 1) return '今天';
  if (days === 1) return '昨天';
  const year = at.getFullYear() === today.getFullYear() ? '' : `${at.getFullYear()}年`;
  return `${year}${at.getMonth() + 1}月${at.getDate()}日`;
}
