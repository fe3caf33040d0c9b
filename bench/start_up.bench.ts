import { gzipSync } from 'node:zlib';
import { storedLogin, storeTexts } from '../e2e/support/stored_texts';
import { type BenchApp, withBenchApp } from './support/bench_app';
import { slowdown } from './support/bench_browser';
import { trace } from './support/trace';
import { UnwatchedDevice } from './support/unwatched_page';

/*
 * From a tap on the app's icon to the painted list of conversations, for a member who is signed in, on a processor
 * slowed to that of a phone: the first time on a device, and as on every other day, when the app's files are there. Also
 * how much code that takes. The server is on the same machine, so the network costs next to nothing.
 */

const runs = 7;

await withBenchApp(async (app) => {
  const first: Start[] = [];
  while (first.length < runs) {
    const device = await openSignedIn(app);
    first.push(await timeStart(app, device));
    await device.close();
  }
  report('first start', first);

  const device = await openSignedIn(app);
  const page = await device.openPage(`${app.server.url}/home`);
  await page.run(() => navigator.serviceWorker.ready.then(() => {}));
  await page.close();
  const daily: Start[] = [];
  const processes = new Set<number>();
  while (daily.length < runs) {
    const start = await timeStart(app, device);
    // Who taps the icon gets a new one. One that has run the app before is twice as fast.
    if (!processes.has(start.process)) daily.push(start);
    processes.add(start.process);
  }
  report('every other start', daily);
  await device.close();
  console.log(await sizeOfCode(app));
});

/** Milliseconds. */
interface Start {
  readonly firstPaint: number;
  readonly painted: number;
  /** What the main thread did until the first paint, and until the list. These also hold on a busy machine. */
  readonly workedForPaint: number;
  readonly worked: number;
  readonly process: number;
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

/** A device on which a member is signed in, and nothing else. */
async function openSignedIn({ browser, server }: BenchApp): Promise<UnwatchedDevice> {
  const device = await UnwatchedDevice.open(browser);
  const page = await device.openPage(`${server.url}/manifest.webmanifest`);
  await page.run(storeTexts, storedLogin(server, 'demo'));
  await page.close();
  return device;
}

async function timeStart({ server }: BenchApp, device: UnwatchedDevice): Promise<Start> {
  const page = await device.openPage(`${server.url}/manifest.webmanifest`);
  const size = { width: 390, height: 844, deviceScaleFactor: 1, mobile: true };
  await page.send('Emulation.setDeviceMetricsOverride', size);
  await page.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  await page.send('Page.enable');
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: `(${markList})()` });
  const categories = ['toplevel', 'blink.user_timing', 'loading', 'devtools.timeline'];
  const events = await trace(device.browser, categories, async () => {
    await page.send('Page.navigate', { url: `${server.url}/` });
    await page.run(listShown);
  });
  const [firstPaint = 0, listed = 0] = await page.run(() =>
    ['first-paint', 'list'].map((name) => performance.getEntriesByName(name)[0]?.startTime ?? 0),
  );
  await page.close();

  const mark = events.find(({ name }) => name === 'list');
  if (!mark) throw new Error('the list never came');
  const thread = events
    .filter(({ pid, tid }) => pid === mark.pid && tid === mark.tid)
    .sort((a, b) => a.ts - b.ts);
  const tasks = thread.filter(({ name }) => name === 'ThreadControllerImpl::RunTask');
  const workUntil = (end = 0) => {
    const done = tasks.filter(({ ts }) => ts < end);
    return Math.round(done.reduce((sum, { tdur = 0 }) => sum + tdur, 0) / 1000);
  };
  const paint = events.findLast(({ name, pid }) => name === 'firstPaint' && pid === mark.pid);
  const listPaint = thread.find(({ name, ts }) => name === 'Paint' && ts > mark.ts);
  const painting = tasks.findLast(({ ts }) => ts < (listPaint?.ts ?? 0));
  const paintedAt = (painting?.ts ?? 0) + (painting?.dur ?? 0);
  return {
    firstPaint: Math.round(firstPaint),
    painted: Math.round(listed + (paintedAt - mark.ts) / 1000),
    workedForPaint: workUntil(paint?.ts),
    worked: workUntil(paintedAt),
    process: mark.pid,
  };
}

/** Runs in the page: leaves a mark as soon as the first rows are there. */
function markList(): void {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[data-row]')) return;
    observer.disconnect();
    performance.mark('list');
  }).observe(document, { childList: true, subtree: true });
}

/** Runs in the page until they have been painted. */
async function listShown(): Promise<void> {
  await new Promise((resolve) => {
    new PerformanceObserver(resolve).observe({ type: 'mark', buffered: true });
  });
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 100)));
}

async function sizeOfCode(app: BenchApp): Promise<string> {
  const page = await app.openSignedIn();
  await page.addInitScript(markList);
  await page.coverage.startJSCoverage();
  await page.goto('/');
  await page.waitForFunction(() => performance.getEntriesByName('list').length > 0);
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
