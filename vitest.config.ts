import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';

const executablePath = process.env.CHROMIUM_PATH;

/** A browser that the machine keeps waiting can miss a moment, but hardly twice. */
const retry = process.env.CI ? 1 : 0;
/** What a test waits for has limits of its own, after which it fails by name. Together, many steps may take long. */
const testTimeout = 120_000;

/**
 * Unit tests run in Node, view tests in a real Chromium, journeys drive the built app; one kind after the other,
 * because moving parts need a machine that keeps up.
 */
export default defineConfig({
  plugins: [react({ compiler: true })],
  // On a fresh clone it is found late, and the tests that run then get a second React.
  optimizeDeps: { include: ['react-dom/client'] },
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          // Modules keep no state of their own: files that share them are through in half the time.
          isolate: false,
          setupFiles: 'src/core/testing/end_timers.ts',
          sequence: { groupOrder: 0 },
          environment: 'node',
          include: ['{src,server,scripts}/**/*.test.ts'],
          testTimeout,
          hookTimeout: testTimeout,
        },
      },
      {
        extends: true,
        test: {
          name: 'views',
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          retry,
          include: ['src/**/*.test.tsx'],
          testTimeout,
          hookTimeout: testTimeout,
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath } }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
      {
        test: {
          name: 'journeys',
          sequence: { groupOrder: 2 },
          maxWorkers: '75%',
          retry,
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/build_app.ts',
          testTimeout,
          hookTimeout: testTimeout,
          expect: { poll: { timeout: 10_000 } },
        },
      },
    ],
  },
});
