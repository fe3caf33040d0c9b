import type { Page } from 'playwright';
import { slowDown } from './bench_browser';
import { type TraceEvent, trace } from './trace';

/** Milliseconds. */
export interface Cost {
  readonly work: number;
  readonly longestTask: number;
  /** How many tasks took over 50 ms: a tap that has to wait for one is felt to be late. */
  readonly longTasks: number;
}

/** What the main thread of the page does during `act`. */
export async function costOf(page: Page, act: () => Promise<void>): Promise<Cost> {
  await page.bringToFront();
  const devtools = await slowDown(page);
  const events = await trace(devtools, ['toplevel', 'devtools.timeline'], act);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await devtools.detach();

  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  // Pages in the background have frames too, but little to lay out.
  const layouts = new Map<string, number>();
  for (const event of events) {
    if (event.name !== 'UpdateLayoutTree' && event.name !== 'Layout') continue;
    layouts.set(threadOf(event), (layouts.get(threadOf(event)) ?? 0) + (event.tdur ?? 0));
  }
  const [[main] = ['']] = [...layouts].sort((a, b) => b[1] - a[1]);
  const tasks = events
    .filter((event) => event.name === 'ThreadControllerImpl::RunTask' && threadOf(event) === main)
    .map(({ tdur = 0 }) => tdur / 1000);
  return {
    work: tasks.reduce((sum, ms) => sum + ms, 0),
    longestTask: Math.max(...tasks),
    longTasks: tasks.filter((ms) => ms > 50).length,
  };
}

/** The middle one of each. */
export function medianOf(costs: readonly Cost[]): Cost {
  const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] ?? 0;
  return {
    work: median(costs.map(({ work }) => work)),
    longestTask: median(costs.map(({ longestTask }) => longestTask)),
    longTasks: median(costs.map(({ longTasks }) => longTasks)),
  };
}

/** Prints what the app costs beside the same elements as plain HTML. */
export function compare(name: string, app: Cost, plain: Cost): void {
  const ms = (value: number) => `${value.toFixed(0)} ms`;
  console.log(
    `${name.padEnd(28)} ${(app.work / plain.work).toFixed(2)} times plain HTML`,
    `(${ms(app.work)} to ${ms(plain.work)}); longest task ${ms(app.longestTask)}`,
    `(plain ${ms(plain.longestTask)})`,
  );
}
