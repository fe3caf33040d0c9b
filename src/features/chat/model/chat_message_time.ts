import { daysAgo, isThisWeek, weekdayOf } from '../../../core/calendar_days';
import { two } from '../../../core/time_stamp_util';

/** The local time of day, as in 09:30. */
export function timeOfDay(ms: number): string {
  return hhmm(new Date(ms));
}

/** When the messages below the line were sent. */
export function daySeparator(ms: number, now: Date): string {
  const at = new Date(ms);
  const time = hhmm(at);
  const days = daysAgo(ms, now);
  if (days < 1) return time;
  if (days === 1) return `昨天 ${time}`;
  if (isThisWeek(ms, now)) return `${weekdayOf(ms)} ${time}`;
  return `${at.getFullYear()}年${at.getMonth() + 1}月${at.getDate()}日 ${time}`;
}

function hhmm(date: Date): string {
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}
