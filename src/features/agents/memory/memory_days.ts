import type { MemoryEntryView } from '../../../protocol/memory';

export interface MemoryDay {
  /** "今天", "昨天", else the date. */
  readonly label: string;
  readonly entries: readonly MemoryEntryView[];
}

/** The memories by the day on which they were made, in the order in which they come. */
export function memoryDaysOf(entries: readonly MemoryEntryView[], now: number): MemoryDay[] {
  const days = new Map<string, MemoryEntryView[]>();
  for (const entry of entries) {
    const label = dayLabelOf(entry.createdAt, now);
    const day = days.get(label);
    if (day) day.push(entry);
    else days.set(label, [entry]);
  }
  return [...days].map(([label, ofDay]) => ({ label, entries: ofDay }));
}

/** A clock that is ahead of ours makes memories of tomorrow: they count as today's. */
export function dayLabelOf(ms: number, now: number): string {
  const at = new Date(ms);
  const today = new Date(now);
  const daysAgo = dayNumberOf(today) - dayNumberOf(at);
  if (daysAgo < 1) return '今天';
  if (daysAgo === 1) return '昨天';
  const year = at.getFullYear() === today.getFullYear() ? '' : `${at.getFullYear()}年`;
  return `${year}${at.getMonth() + 1}月${at.getDate()}日`;
}

/** Counted on the calendar: the clocks may have been changed in between. */
function dayNumberOf(date: Date): number {
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000;
}
