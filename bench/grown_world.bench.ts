/*
 * Takes the same measurements twice against one server, before and after its world is grown, and
 * prints them side by side. The young account has to come first, because the growth changes the
 * server that both share. Each run has its own signed-in page, whose context is closed afterwards,
 * and the medians of three runs are compared.
 */
import { type BenchApp, withBenchApp } from './support/bench_app';
import { growWorld } from './support/grown_world';
import { type Cost, costOf, medianOf } from './support/main_thread';

/*
 * An account after years beside a young one, on a processor slowed to that of a phone: the start, and a scroll through
 * the first hundred conversations. The app should not tell them apart.
 */

const runs = 3;

await withBenchApp(async (bench) => {
  const young = await measure(bench);
  growWorld(bench.server);
  const grown = await measure(bench);
  report('start', grown.start, young.start);
  report('scrolling down and back', grown.scroll, young.scroll);
  const mb = (bytes: number) => `${(bytes / 1e6).toFixed(1)} MB`;
  console.log(`memory after it: ${mb(grown.memory)}, young ${mb(young.memory)}`);
});

async function measure({ openSignedIn }: BenchApp) {
  const starts: Cost[] = [];
  const scrolls: Cost[] = [];
  let memory = 0;
  for (let run = 0; run < runs; run++) {
    const page = await openSignedIn();
    // The five seconds are measured too, so that work done after the first row counts as part of
    // the start.
    const start = async () => {
      await page.goto('/');
      await page.locator('[data-row]').first().waitFor();
      await page.waitForTimeout(5000);
    };
    starts.push(await costOf(page, start));
    const devtools = await page.context().newCDPSession(page);
    const scroll = (yDistance: number) =>
      devtools.send('Input.synthesizeScrollGesture', { x: 195, y: 500, yDistance, speed: 4000 });
    scrolls.push(
      await costOf(page, async () => {
        // Twice 3,000 down and 6,000 up, which ends where it began.
        for (const yDistance of [-3000, -3000, 6000]) await scroll(yDistance);
      }),
    );
    // Collected first, so that the figure holds what is still in use and not garbage. Only the
    // last run's value is returned.
    await devtools.send('HeapProfiler.collectGarbage');
    memory = (await devtools.send('Runtime.getHeapUsage')).usedSize;
    await page.context().close();
  }
  return { start: medianOf(starts), scroll: medianOf(scrolls), memory };
}

function report(name: string, grown: Cost, young: Cost): void {
  const told = ({ work, longestTask }: Cost) =>
    `${work.toFixed(0)} ms, longest task ${longestTask.toFixed(0)} ms`;
  console.log(`${name}: ${told(grown)}; young ${told(young)}`);
}
