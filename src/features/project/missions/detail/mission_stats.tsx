/*
 * Shows how long a mission took and what it used, either as one grid with the times or as usage
 * alone. Both forms share the heading, with its hint about how many tasks have usage data, and the
 * usage cells. The wall time is the one live part: it goes on from the last figure received for as
 * long as the mission runs.
 */
import { useState } from 'react';
import * as NumText from '../../../../core/num_text';
import { sameValue } from '../../../../core/same_value';
import { ContentSwap, TextSwap } from '../../../../motion/content_swap';
import type { MissionRunStats } from '../../../../protocol/mission';
import { useElapsed } from '../../clock/use_elapsed';
import { useWorkClock } from '../../clock/use_work_clock';
import { ProjectOverviewCell, ProjectOverviewGrid } from '../../marks/project_overview_grid';
import { ProjectUsageCells, requestsText } from '../../task/sections/task_usage_section';
import styles from './mission_stats.module.css';

/** How long a mission has taken, and what it has used. */
export function ProjectMissionStats({
  stats,
  live,
}: {
  stats: MissionRunStats;
  /** The mission goes on, and its time with it. */
  live: boolean;
}) {
  const { taskWorkMs, peakPerAssignee, taskCount } = stats;
  return (
    <div data-testid="mission-stats">
      <UsageHead title="用时与用量" stats={stats} testId="mission-stats-hint" />
      <ProjectOverviewGrid label="用时与用量">
        <ProjectOverviewCell
          testId="stats-cell-wall"
          label="用时"
          value={<WallTime stats={stats} live={live} />}
          note={<TextSwap text={`各单合计 ${NumText.duration(taskWorkMs)}`} />}
        />
        <ProjectOverviewCell
          testId="stats-cell-peak"
          label="同一位同事最多同时"
          value={<TextSwap text={`${peakPerAssignee} 张`} />}
          note={<TextSwap text={`共 ${taskCount} 张单`} />}
        />
        <UsageCells stats={stats} />
      </ProjectOverviewGrid>
    </div>
  );
}

/** The same without the times, for a mission that shows those elsewhere. */
export function ProjectMissionUsage({ stats }: { stats: MissionRunStats }) {
  return (
    <div data-testid="mission-usage">
      <UsageHead title="用量" stats={stats} testId="mission-usage-hint" />
      <ProjectOverviewGrid label="用量">
        <UsageCells stats={stats} />
      </ProjectOverviewGrid>
    </div>
  );
}

function UsageHead({
  title,
  stats: { usage, usageTaskCount, taskCount },
  testId,
}: {
  title: string;
  stats: MissionRunStats;
  testId: string;
}) {
  // Usage may cover only some of the tasks, so the hint gives the share, as in "3 / 5 张单有用量".
  const hint = usage ? `${usageTaskCount} / ${taskCount} 张单有用量` : '没有用量数据';
  return (
    <div className={styles.head}>
      <h2>{title}</h2>
      <div className={styles.hint} data-testid={testId}>
        <TextSwap text={hint} />
      </div>
    </div>
  );
}

function UsageCells({ stats: { usage } }: { stats: MissionRunStats }) {
  return <ProjectUsageCells usage={usage} inputNote={usage && requestsText(usage.requests)} />;
}

/** Moves on in place, minute by minute; only what ends it is a change to be seen. */
function WallTime({ stats, live }: { stats: MissionRunStats; live: boolean }) {
  const clock = useWorkClock();
  // The wall time is a figure from the moment it was received, so it is kept with the clock's
  // reading at that moment. A base of 300,000 ms received at T reads 6 minutes at T + 60,000.
  const [measured, setMeasured] = useState(() => ({ stats, at: clock.nowMs() }));
  // Compared by content: an equal object must not restart the count, or a time that had moved on
  // from 5 to 6 minutes would drop back to 5. Setting state during render makes React start over
  // before painting, and the check then holds.
  if (!sameValue(measured.stats, stats)) setMeasured({ stats, at: clock.nowMs() });
  // Without live there is nothing to count, and the text falls back to the received figure.
  const liveMs = useElapsed(live ? { workedAt: measured.at, baseMs: stats.wallMs } : undefined);
  const text = NumText.duration(liveMs ?? stats.wallMs);
  const [shown, setShown] = useState({ text, live, swaps: 0 });
  if (shown.text !== text || shown.live !== live) {
    // A tick from 4 to 5 minutes while live keeps the swap count, so the text changes in place.
    // When the mission ends and 5 becomes 9, the count goes up by one and ContentSwap gets a new
    // key. If it ends with the same text, only the stored live flag changes.
    const isSwapped = shown.text !== text && !(shown.live && live);
    setShown({ text, live, swaps: shown.swaps + Number(isSwapped) });
  }
  return (
    <ContentSwap swapKey={shown.swaps}>
      <div className={styles.wall}>{text}</div>
    </ContentSwap>
  );
}
