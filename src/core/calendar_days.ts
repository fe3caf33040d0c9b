const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];

/** How many days before today; less than none in the future. */
export function daysAgo(ms: number, now = new Date()): number {
  return dayNumberOf(now) - dayNumberOf(new Date(ms));
}

/** From Monday on: whether the day is in this week, and not after today. */
export function isThisWeek(ms: number, now: Date): boolean {
  const ago = daysAgo(ms, now);
  return ago >= 0 && ago <= (now.getDay() + 6) % 7;
}

export function weekdayOf(ms: number): string {
  return weekdays[new Date(ms).getDay()] ?? '';
}

/** Counted on the calendar, not by hours: some days have 23 or 25. */
function dayNumberOf(date: Date): number {
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000;
}
