/*
 * Lists the times at which a task was started, finished and cancelled, with its id below them.
 */
import { DateTime } from '../../../../widgets/date_time';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import styles from './task_info_section.module.css';

export interface TaskInfo {
  readonly taskId: string;
  readonly startedAt: number | undefined;
  readonly doneAt: number | undefined;
  readonly cancelledAt: number | undefined;
}

export function TaskInfoSection({ taskId, startedAt, doneAt, cancelledAt }: TaskInfo) {
  // The order here is the order on the page, and the labels double as React keys, so they must
  // differ. A pair without a time is left out; the test is against undefined, so a time of 0 would
  // still be drawn.
  const times = [
    ['开工时间', startedAt],
    ['完成时间', doneAt],
    ['取消时间', cancelledAt],
  ] as const;
  return (
    <KelvoGroupSection title="信息">
      <dl className={styles.lines}>
        {times.map(
          ([label, at]) =>
            at !== undefined && (
              <div key={label}>
                <dt>{label}</dt>
                <dd>
                  <DateTime at={at} />
                </dd>
              </div>
            ),
        )}
        <div>
          <dt>任务 ID</dt>
          <dd className={styles.id}>{taskId}</dd>
        </div>
      </dl>
    </KelvoGroupSection>
  );
}
