import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { type BenchApp, withBenchApp } from './support/bench_app';
import { slowDown } from './support/bench_browser';
import { trace } from './support/trace';

/*
 * From a tap on the app's icon to the painted list of conversations, for a member who is signed in, on a processor
 * slowed to that of a phone: the first time on a device, and as on every other day, when the app's files are there. Also
 * how much code that takes. The server is on the same machine, so the network costs next to nothing.
 */

const runs = 7;

await withBenchApp(async (app) => {
  const first: Start[] = [];
  for (let run = 0; run < runs; run++) {
    const page = await app.openSignedIn();
    first.push(await timeStart(page));
    await page.context().close();
  }
  report('first start', first);

  const page = await app.openSignedIn();
  const context = page.context();
  await page.goto('/');
  await page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 0 });
  await page.close();
  const daily: Start[] = [];
  for (let run = 0; run < runs; run++) daily.push(await timeStart(await context.newPage()));
  report('every other start', daily);
  console.log(await sizeOfCode(app));
});

/** Milliseconds. */
interface Start {
  readonly firstPaint: number;
  readonly painted: number;
  /** What the main thread did until the first paint, and until the list. These also hold on a busy machine. */
  readonly workedForPaint: number;
  readonly worked: number;
}

function report(name: string, starts: readonly Start[]): void {
  const half = (of: keyof Start) =>
    starts.map((start) => start[of]).sort((a, b) => a - b)[runs >> 1];
  console.log(
    `${name}: first paint after ${half('firstPaint')} ms, of which the main thread worked`,
    `${half('workedForPaint')} ms; list after ${half('painted')} ms, worked ${half('worked')} ms`,
    `(half of ${runs} starts were faster)`,
  );
}

async function timeStart(page: Page): Promise<Start> {
  await page.addInitScript(markList);
  const devtools = await slowDown(page);
  const categories = ['toplevel', 'blink.user_timing', 'loading'];
  const events = await trace(devtools, categories, () => openList(page));
  const [firstPaint = 0, painted = 0] = await page.evaluate(() =>
    ['first-paint', 'list'].map((name) =>
      Math.round(performance.getEntriesByName(name)[0]?.startTime ?? 0),
    ),
  );
  await page.close();

  const mark = events.find(({ name }) => name === 'list');
  const paint = events.findLast(({ name, pid }) => name === 'firstPaint' && pid === mark?.pid);
  const workUntil = (end = 0) => {
    const tasks = events
      .filter(({ name }) => name === 'ThreadControllerImpl::RunTask')
      .filter(({ pid, tid, ts }) => pid === mark?.pid && tid === mark.tid && ts < end);
    return Math.round(tasks.reduce((sum, { tdur = 0 }) => sum + tdur, 0) / 1000);
  };
  return { firstPaint, painted, workedForPaint: workUntil(paint?.ts), worked: workUntil(mark?.ts) };
}

/** Runs in the page: leaves a mark as soon as the first rows have been painted. */
function markList(): void {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[data-row]')) return;
    observer.disconnect();
    requestAnimationFrame(() => setTimeout(() => performance.mark('list')));
  }).observe(document, { childList: true, subtree: true });
}

async function openList(page: Page): Promise<void> {
  await page.goto('/');
  await page.waitForFunction(() => performance.getEntriesByName('list').length > 0);
}

async function sizeOfCode(app: BenchApp): Promise<string> {
  const page = await app.openSignedIn();
  await page.addInitScript(markList);
  await page.coverage.startJSCoverage();
  await openList(page);
  const scripts = await page.coverage.stopJSCoverage();
  await page.close();

  let [sent, loaded, executed] = [0, 0, 0];
  for (const { source = '', functions } of scripts) {
    sent += gzipSync(source).length;
    loaded += source.length;
    // Inner ranges come after those around them.
    const ran = new Uint8Array(source.length);
    for (const { startOffset, endOffset, count } of functions.flatMap(({ ranges }) => ranges)) {
      ran.fill(Math.min(count, 1), startOffset, endOffset);
    }
    executed += ran.reduce((sum, one) => sum + one, 0);
  }
  const kb = (bytes: number) => `${(bytes / 1000).toFixed(0)} KB`;
  return `${kb(sent)} of compressed script, unpacked ${kb(loaded)}, of which ${kb(executed)} ran`;
}
