/*
 * Draws one month as a grid of days, or a list of years in its place. `month` is the month on show
 * and `choosesYear` decides which of the two bodies is rendered. The arrows and the years change
 * just this local state; a day leaves the component through `onPick` and is not stored here, so
 * the mark on it follows the `chosen` prop. `today` goes into the checks that decide which months
 * and days can be pressed.
 */
import { useState } from 'react';
import { FoldArrow } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as CalendarMonth from './calendar_month';
import styles from './month_calendar.module.css';

/**
 * Built once for the module, since making a formatter costs far more than using it. None names a
 * time zone, so they format in the local one, in step with the local getters `getDate` and
 * `getFullYear` used below.
 */
const monthName = new Intl.DateTimeFormat('zh-CN', { year: 'numeric', month: 'long' });
const dayName = new Intl.DateTimeFormat('zh-CN', { dateStyle: 'long' });
const weekdayName = new Intl.DateTimeFormat('zh-CN', { weekday: 'narrow' });
/** Some week, from its Monday on. */
const week = CalendarMonth.daysOf(new Date(2024, 0, 1)).slice(0, 7);

/** Lets the member choose a day of the past, month by month; the month's name leads to the years. */
export function MonthCalendar({
  today,
  chosen,
  onPick,
}: {
  today: Date;
  /**
   * May carry a time of day: days are compared by `toDateString`, so 15:00 on 7 March still marks
   * 7 March. When undefined, no day is marked.
   */
  chosen: Date | undefined;
  onPick: (day: Date) => void;
}) {
  // Read at the first render alone. A later change of `chosen` moves the mark but not the month on
  // show.
  const [month, setMonth] = useState(() => CalendarMonth.monthOf(chosen ?? today));
  const [choosesYear, setChoosesYear] = useState(false);
  // Called while rendering, it returns the handler for an arrow instead of stepping itself. An
  // arrow whose month is not open gets undefined, and so has nothing to run.
  const stepTo = (further: number) => {
    const next = CalendarMonth.monthOf(month, further);
    return CalendarMonth.isOpenMonth(next, today) ? () => setMonth(next) : undefined;
  };
  return (
    <div className={styles.calendar}>
      <div className={styles.head}>
        <Pressable
          kind="chrome"
          className={styles.month}
          aria-expanded={choosesYear}
          onClick={() => setChoosesYear(!choosesYear)}
        >
          {monthName.format(month)}
          <FoldArrow open={choosesYear} turns={0.5}>
            <KelvoLineIcon kind="down" size={16} />
          </FoldArrow>
        </Pressable>
        {!choosesYear && (
          <>
            <Pressable
              kind="chrome"
              className={styles.step}
              aria-label="上个月"
              onClick={stepTo(-1)}
            >
              <KelvoLineIcon kind="back" size={20} />
            </Pressable>
            <Pressable
              kind="chrome"
              className={styles.step}
              aria-label="下个月"
              onClick={stepTo(1)}
            >
              <KelvoLineIcon kind="chevRight" size={20} />
            </Pressable>
          </>
        )}
      </div>
      {choosesYear ? (
        <div className={styles.years}>
          {CalendarMonth.yearsUntil(today).map((year) => (
            <Pressable
              key={year}
              kind="chrome"
              className={styles.year}
              aria-pressed={year === month.getFullYear()}
              onClick={() => {
                // `inYear` is given `today` as well as the year, because the month on show may not
                // be open in the year chosen. Both updates land in one render, so the days come
                // back already in the new year.
                setMonth(CalendarMonth.inYear(month, year, today));
                setChoosesYear(false);
              }}
            >
              {year}
            </Pressable>
          ))}
        </div>
      ) : (
        <div className={styles.days}>
          {week.map((day) => (
            <span key={day.getDate()} className={styles.weekday} aria-hidden>
              {weekdayName.format(day)}
            </span>
          ))}
          {CalendarMonth.daysOf(month).map((day) => (
            <Pressable
              key={day.getTime()}
              kind="chrome"
              className={styles.day}
              style={{ gridColumnStart: CalendarMonth.weekdayOf(day) }}
              aria-label={dayName.format(day)}
              aria-pressed={day.toDateString() === chosen?.toDateString()}
              aria-current={day.toDateString() === today.toDateString() ? 'date' : undefined}
              onClick={CalendarMonth.isOpen(day, today) ? () => onPick(day) : undefined}
            >
              {day.getDate()}
            </Pressable>
          ))}
        </div>
      )}
    </div>
  );
}
