/*
 * Renders the stats of a mission in a browser with a clock whose time the test sets by hand. It
 * first lets a running mission pass a full minute, then ends it and checks that its time no longer
 * moves, and reads the usage texts along the way.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../../../widgets/theme.css';
import { MissionRunStats } from '../../../../protocol/mission';
import { ProjectWorkClock } from '../../clock/project_work_clock';
import { WorkClockContext } from '../../clock/use_work_clock';
import { ProjectMissionStats } from './mission_stats';

const minute = 60_000;
const usage = { requests: 1200, inputTokens: 5 };

test('the time of a running mission moves on, and stands still once it has ended', async () => {
  let now = 1_700_000_000_000;
  const clock = new ProjectWorkClock(() => now);
  const show = (wallMs: number, live: boolean, more = {}) => (
    <WorkClockContext value={clock}>
      <ProjectMissionStats
        stats={MissionRunStats.fromJson({ wallMs, taskCount: 5, usageTaskCount: 3, ...more })}
        live={live}
      />
    </WorkClockContext>
  );
  // The next minute is near.
  const screen = await render(show(5 * minute - 50, true));
  // 5 minutes less 50 ms is 299,950 ms, shown as 4 whole minutes; the 60 ms added below make it
  // 300,010 and so 5.
  const wall = screen.getByTestId('stats-cell-wall');
  await expect.element(wall).toHaveTextContent('用时4 分钟');
  await expect.element(screen.getByTestId('mission-stats-hint')).toHaveTextContent('没有用量数据');
  now += 60;
  await expect.element(wall).toHaveTextContent('用时5 分钟');

  await screen.rerender(show(9 * minute, false, { usage }));
  await expect.element(wall).toHaveTextContent(/^用时9 分钟/);
  now += 5 * minute;
  // The pattern runs on into the note's 各单, so it matches only when a single time stands in the
  // cell.
  await vi.waitFor(() => expect(wall.element().textContent).toMatch(/^用时9 分钟各单/));
  await expect
    .element(screen.getByTestId('mission-stats-hint'))
    .toHaveTextContent('3 / 5 张单有用量');
  // The text of the cell runs together: 5 input tokens, followed by the note of 1,200 requests.
  await expect
    .element(screen.getByTestId('usage-cell-input'))
    .toHaveTextContent('输入51,200 次请求');
  clock.dispose();
});
