import { two } from '../../../core/time_stamp_util';

const day = 86_400_000;
const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];

/** The local time of day, as in 09:30. */
export function timeOfDay(ms: number): string {
  return hhmm(new Date(ms));
}

/** When the messages below the line were sent. */
export function daySeparator(ms: number, now: Date): string {
  const at = new Date(ms);
  const time = hhmm(at);
  // Rounded, because a day that changes the clock has 23 or 25 hours.
  const daysAgo = Math.round((startOfDay(now) - startOfDay(at)) / day);
  if (daysAgo < 1) return time;
  if (daysAgo === 1) return `昨天 ${time}`;
  const daysSinceMonday = (now.getDay() + 6) % 7;
  if (daysAgo <= daysSinceMonday) return `${weekdays[at.getDay()]} ${time}`;
  return `${at.getFullYear()}年${at.getMonth() + 1}月${at.getDate()}日 ${time}`;
}

function hhmm(date: Date): string {
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

function startOfDay(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}
