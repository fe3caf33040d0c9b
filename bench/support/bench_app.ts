import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright';
import { build } from 'vite';
import { storedLogin, storeTexts } from '../../e2e/support/stored_texts';
import { type RunningServer, startServer } from '../../server/start_server';
import { launchBrowser } from './bench_browser';

export interface BenchApp {
  readonly server: RunningServer;
  readonly browser: Browser;
  /** A page on a phone where a member is signed in; `goto('/')` starts the app. */
  openSignedIn(): Promise<Page>;
}

/** Runs `measure` with the whole app, as it is shipped, in front of a local server. */
export async function withBenchApp(measure: (app: BenchApp) => Promise<void>): Promise<void> {
  const dist = mkdtempSync(join(tmpdir(), 'bench-'));
  await build({ logLevel: 'error', build: { outDir: dist, emptyOutDir: true } });
  const server = await startServer({ port: 0, pace: 0, life: false, staticDir: dist });
  const browser = await launchBrowser();
  try {
    await measure({ server, browser, openSignedIn: () => openSignedIn(browser, server) });
  } finally {
    await browser.close();
    await server.close();
    rmSync(dist, { recursive: true });
  }
}

async function openSignedIn(browser: Browser, server: RunningServer): Promise<Page> {
  const context = await browser.newContext({
    baseURL: server.url,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
  });
  const page = await openWithoutApp(context);
  await page.evaluate(storeTexts, storedLogin(server, 'demo'));
  return page;
}

/** A page of the app's origin that does not run the app. */
export async function openWithoutApp(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  // The loader of the benchmarks wraps functions in a helper that the page does not know.
  await page.addInitScript('globalThis.__name = (f) => f');
  await page.goto('/manifest.webmanifest');
  return page;
}
