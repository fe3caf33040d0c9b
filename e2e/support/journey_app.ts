import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, inject, onTestFinished } from 'vitest';
import { type RunningServer, startServer } from '../../server/start_server';
import { storedLogin, storeTexts } from './stored_texts';
import { tapLikeFingers } from './tap_like_fingers';

export const devices = {
  phone: { width: 390, height: 844 },
  phoneLandscape: { width: 844, height: 390 },
  pad: { width: 1024, height: 768 },
  padPortrait: { width: 768, height: 1024 },
} as const;

export interface OpenOptions {
  readonly device?: keyof typeof devices;
  /** Who is signed in from the start; false opens the login page. */
  readonly account?: 'demo' | 'demo2' | false;
  readonly dark?: boolean;
  readonly reducedMotion?: boolean;
  /** The service worker runs, and has all of the app's files. This takes some seconds; most tests do without it. */
  readonly serviceWorker?: boolean;
  /** Runs in the page before the app does. */
  readonly prepare?: (page: Page) => unknown;
}

export interface JourneyApp {
  /** For what the server should do wrong, and for looking into its world. */
  readonly server: RunningServer;
  /**
   * Opens the app on a device of its own, which is put away when the test ends. An error in the page fails
   * the test, and so does anything that its security policy forbids.
   */
  open(options?: OpenOptions): Promise<Page>;
}

/**
 * The built app in front of a local server, for the tests of one file:
 *
 *     const app = journeyApp();
 *     test('…', async () => {
 *       const page = await app.open({ device: 'pad' });
 *       await page.getByText('选择一个会话').waitFor();
 *     });
 *
 * With a `pace`, agents take that many times their natural time.
 */
export function journeyApp({ pace = 0 } = {}): JourneyApp {
  let server: RunningServer;
  let browser: Browser;
  beforeAll(async () => {
    server = await startServer({
      port: 0,
      staticDir: inject('appDir'),
      pace,
      life: false,
      late: Number(process.env.LATE ?? 0),
    });
    browser = await chromium.launch({
      executablePath: process.env.CHROMIUM_PATH,
      // A microphone that beeps, and that the app may use.
      args: ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream'],
    });
  });
  afterEach(() => server.faults.clear());
  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });
  return {
    get server() {
      return server;
    },
    open: (options = {}) => openApp(browser, server, options),
  };
}

async function openApp(
  browser: Browser,
  server: RunningServer,
  { device = 'phone', account = 'demo', dark, reducedMotion, serviceWorker, prepare }: OpenOptions,
): Promise<Page> {
  const context = await browser.newContext({
    baseURL: server.url,
    viewport: devices[device],
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    colorScheme: dark ? 'dark' : 'light',
    reducedMotion: reducedMotion ? 'reduce' : 'no-preference',
    serviceWorkers: serviceWorker ? 'allow' : 'block',
  });
  // Before the test's own time is up, so that a failure names the step.
  context.setDefaultTimeout(20_000);
  const page = await context.newPage();
  await tapLikeFingers(page);
  reloadForSure(page);
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) errors.push(message.text());
  });
  onTestFinished(async () => {
    // On a slow machine, files can still be asked for.
    await page.unrouteAll({ behavior: 'ignoreErrors' });
    await context.close();
    expect(errors).toEqual([]);
  });

  // Any page of the origin will do to reach its storage, best one without the app.
  await page.goto('/manifest.webmanifest');
  await page.evaluate(storeTexts, {
    // Without a graphics card a blur costs most of the time.
    kelvo_glass_tier: `minimal|${Date.now()}|-|0|0|0`,
    ...(account && storedLogin(server, account)),
  });
  await prepare?.(page);
  await page.goto('/');
  if (serviceWorker) {
    const isThere = () => navigator.serviceWorker.controller;
    await page.waitForFunction(isThere, undefined, { timeout: 60_000 });
  }
  return page;
}

/** The browser drops a reload while places that were left give their history entries back. */
function reloadForSure(page: Page): void {
  const { reload } = page;
  page.reload = (options) =>
    reload.call(page, options).catch((error) => {
      if (!`${error}`.includes('ERR_ABORTED')) throw error;
      return reload.call(page, options);
    });
}
