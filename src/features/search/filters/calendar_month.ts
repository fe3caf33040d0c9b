/** The first day that can be searched for. */
const begin = new Date(2020, 0, 1);

export function monthOf(day: Date, further = 0): Date {
  return new Date(day.getFullYear(), day.getMonth() + further, 1);
}

export function isOpen(day: Date, today: Date): boolean {
  return day >= begin && day <= today;
}

/** Whether any day of the month can be searched for. */
export function isOpenMonth(month: Date, today: Date): boolean {
  return month >= begin && month <= today;
}

/** Every day of the month, at its midnight. */
export function daysOf(month: Date): readonly Date[] {
  const [year, index] = [month.getFullYear(), month.getMonth()];
  const length = new Date(year, index + 1, 0).getDate();
  return Array.from({ length }, (_, i) => new Date(year, index, i + 1));
}

/** The newest first. */
export function yearsUntil(today: Date): readonly number[] {
  const last = today.getFullYear();
  return Array.from({ length: last - begin.getFullYear() + 1 }, (_, i) => last - i);
}

/** The same month of another year, or the nearest that can be searched. */
export function inYear(month: Date, year: number, today: Date): Date {
  const wanted = new Date(year, month.getMonth(), 1);
  return wanted > today ? monthOf(today) : wanted;
}

/** From 1 for Monday to 7. */
export function weekdayOf(day: Date): number {
  return day.getDay() || 7;
}
