import { two } from './time_stamp_util';

const day = 86_400_000;
const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];

/** When something happened, as lists tell it: the hour today, then the day, the weekday, the date. */
export function listTimestamp(ms: number, now = new Date()): string {
  const at = new Date(ms);
  const midnight = midnightOf(now);
  // Rounded, because a day that changes the clock has 23 or 25 hours.
  const daysAgo = Math.round((midnight - midnightOf(at)) / day);
  if (daysAgo < 1) return `${two(at.getHours())}:${two(at.getMinutes())}`;
  if (daysAgo === 1) return '昨天';
  const daysSinceMonday = (now.getDay() + 6) % 7;
  if (daysAgo <= daysSinceMonday) return weekdays[at.getDay()] ?? '';
  const date = `${at.getMonth() + 1}月${at.getDate()}日`;
  return at.getFullYear() === now.getFullYear() ? date : `${at.getFullYear()}年${date}`;
}

function midnightOf(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}
