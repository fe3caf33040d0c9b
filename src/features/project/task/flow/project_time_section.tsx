/*
 * Shows how long each part of the work took, with a bar for its share and the total in the
 * heading. At most one row is live: its measured time held at the moment `at`, and `useElapsed`
 * counts on from there. The counted value then stands in for the measured one in the row, the
 * total and the shares alike.
 */
import type { ReactNode } from 'react';
import { TextSwap } from '../../../../motion/content_swap';
import type { ProjectTimeLedger } from '../../../../protocol/project_task_clock';
import { useElapsed } from '../../clock/use_elapsed';
import { FlowCard, FlowSection } from './flow_section';
import styles from './project_time_section.module.css';
import { shareOf, type TimeRow, totalText, valueText } from './time_rows';

/** Where the time of a task or a mission went; what goes on counts on. */
export function ProjectTimeSection({
  ledger: { rows: measured, totalMs, at, live },
  rows,
  foot,
  children,
}: {
  ledger: ProjectTimeLedger;
  rows: readonly TimeRow[];
  foot?: string;
  /** More rows in the same card. */
  children?: ReactNode;
}) {
  // A live row that has no measured time yet counts from 0.
  const liveBase = live === undefined ? 0 : (measured.get(live) ?? 0);
  const liveMs = useElapsed(live === undefined ? undefined : { workedAt: at, baseMs: liveBase });
  // The live row's measured part is already in `totalMs`, so it is taken out before the counted
  // one goes in. With a total of 100000, a base of 40000 and 45000 counted, this gives 105000, not
  // 145000.
  const total = liveMs === undefined ? totalMs : totalMs - liveBase + liveMs;
  return (
    <FlowSection
      title="用时"
      note={totalText(total, live !== undefined)}
      noteTestId="time-total"
      testId="time-section"
    >
      <FlowCard>
        <dl className={styles.rows}>
          {rows.map(({ key, name }) => {
            const ms = key === live && liveMs !== undefined ? liveMs : (measured.get(key) ?? 0);
            return (
              <div key={key} className={styles.row} data-testid={`time-row-${key}`}>
                <dt>{name}</dt>
                <dd data-none={ms < 1 || undefined}>
                  <TextSwap text={valueText(ms)} data-testid={`time-v-${key}`} />
                </dd>
                <div
                  className={styles.bar}
                  style={{ width: `${100 * shareOf(ms, total)}%` }}
                  data-testid={`time-bar-${key}`}
                />
              </div>
            );
          })}
        </dl>
        {foot && (
          <p className={styles.foot} data-testid="time-foot">
            {foot}
          </p>
        )}
        {children}
      </FlowCard>
    </FlowSection>
  );
}
