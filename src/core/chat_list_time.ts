import { daysAgo, isThisWeek, weekdayOf } from './calendar_days';
import { two } from './time_stamp_util';

/** When something happened, as lists tell it: the hour today, then the day, the weekday, the date. */
export function listTimestamp(ms: number, now = new Date()): string {
  const at = new Date(ms);
  const days = daysAgo(ms, now);
  if (days < 1) return `${two(at.getHours())}:${two(at.getMinutes())}`;
  if (days === 1) return '昨天';
  if (isThisWeek(ms, now)) return weekdayOf(ms);
  const date = `${at.getMonth() + 1}月${at.getDate()}日`;
  return at.getFullYear() === now.getFullYear() ? date : `${at.getFullYear()}年${date}`;
}
