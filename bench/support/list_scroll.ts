import type { CDPSession, Page } from 'playwright';
import { trace } from './trace';

/** Pixels a second: a strong flick. */
const speed = 4000;

/**
 * Scrolls a list, as a mouse wheel does, and prints what the member sees. The browser moves what is drawn by itself,
 * also while the page is busy; so there are the frames that reached the screen, and the part of it for which the page
 * had no rows ready.
 */
export async function reportScroll(
  page: Page,
  devtools: CDPSession,
  name: string,
  yDistance: number,
): Promise<void> {
  await watchRows(page);
  const events = await trace(devtools, ['cc'], () =>
    devtools.send('Input.synthesizeScrollGesture', { x: 195, y: 500, yDistance, speed }),
  );
  const missing = await page.evaluate<number[]>('stopWatching()');
  const shown = events.filter(
    ({ name, ph }) => name === 'SubmitCompositorFrameToPresentationCompositorFrame' && ph === 'e',
  );
  const times = [...new Set(shown.map(({ ts }) => Math.round(ts / 1000)))].sort((a, b) => a - b);
  const gaps = times.slice(1).map((time, i) => time - (times[i] ?? time));
  const seconds = gaps.reduce((sum, gap) => sum + gap, 0) / 1000;
  console.log(
    `${name}: ${(times.length / seconds).toFixed(0)} frames a second,`,
    `${gaps.filter((gap) => gap > 25).length} of ${gaps.length} late;`,
    `rows were missing ${missing.filter((px) => px > 0).length} of ${missing.length} times,`,
    `at most ${Math.max(0, ...missing).toFixed(0)} px`,
  );
}

/** Notes, each time that the page hears of the scroll, how much of the list's part of the screen is without rows. */
async function watchRows(page: Page): Promise<void> {
  await page.evaluate(`{
    const missing = [];
    const onScroll = ({ target }) => {
      const rows = [...target.querySelectorAll('[data-row]')].map((row) => row.getBoundingClientRect());
      const all = target.querySelector('[data-row]').closest('[style*="height"]:not([data-row])');
      const { top, bottom } = all.getBoundingClientRect();
      const screen = { top: Math.max(0, top), bottom: Math.min(innerHeight, bottom) };
      const above = Math.min(...rows.map((row) => row.top)) - screen.top;
      const below = screen.bottom - Math.max(...rows.map((row) => row.bottom));
      missing.push(Math.min(screen.bottom - screen.top, Math.max(0, above, below)));
    };
    // On its way down, before the list itself hears of it and renders what is missing.
    addEventListener('scroll', onScroll, true);
    window.stopWatching = () => {
      removeEventListener('scroll', onScroll, true);
      return missing;
    };
  }`);
}
