/*
 * Drives `AppUpdateCenter` through checks, downloads, permission and installing, with fakes for
 * the server, packages, host app and clock. `setUp` builds a fresh center around a mutable
 * `world`, which a test changes to alter what the fakes answer next. Downloads stay open until a
 * test ends them or the center aborts them, and time moves only when a test advances it, so each
 * state in between can be looked at.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppUpdateCenter } from './app_update_center';
import {
  type AppUpdateDownload,
  AppUpdateDownloadCancelled,
  AppUpdateDownloadError,
} from './app_update_package';

// Has to come before `setUp`, which takes `Date.now` from the faked clock.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const minute = 60_000;
/**
 * Moves no time, but lets promise chains that are ready run on, which the checks after a
 * fire-and-forget call need.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

function setUp() {
  const world = {
    body: { shell: { version: '0.2.0', androidUrl: '/a.apk' } } as unknown,
    allowed: true,
    versionName: '0.2.0',
    lastRun: undefined as string | undefined,
    /** Versions whose package is on the device. */
    here: new Set<string>(),
    /** Leaves checks without an answer. */
    silent: false,
  };
  const installed: string[] = [];
  // Each started download with its arguments, so a test can report progress, look at the abort
  // signal and end it.
  const downloads: (AppUpdateDownload & { end(error?: Error): Promise<void> })[] = [];
  const fetchOffer = vi.fn(async () => (world.silent ? new Promise(() => {}) : world.body));
  const center = new AppUpdateCenter({
    current: '0.1.34',
    server: 'https://our.server',
    fetchOffer,
    packages: {
      complete: async (version) =>
        world.here.has(version) ? new File([], `${version}.apk`) : undefined,
      download: (download) =>
        new Promise((resolve, reject) => {
          // Ends an aborted download with the error that the center takes for a cancellation, not
          // for a failure.
          download.cancelled.onabort = () => reject(new AppUpdateDownloadCancelled());
          const end = async (error?: Error) => {
            if (error) reject(error);
            else {
              // The package must be here before the promise resolves, because the center looks it
              // up right afterwards to verify it.
              world.here.add(download.version);
              resolve();
            }
            await settle();
          };
          downloads.push({ ...download, end });
        }),
      delete: async (version) => void world.here.delete(version),
      cleanup: async () => {},
    },
    bridge: {
      // The package name equals the app's own, so a test makes a package wrong through
      // `versionName` alone.
      apkInfo: async () => ({ packageName: 'k', self: 'k', versionName: world.versionName }),
      canInstall: async () => world.allowed,
      openInstallSettings: async () => {},
      openUrl: async () => {},
      install: async ({ name }) => void installed.push(name),
    },
    lastRun: {
      read: async () => world.lastRun,
      write: async (version) => {
        world.lastRun = version;
      },
    },
    now: Date.now,
  });
  const offer = (shell: unknown) => {
    world.body = { shell };
  };
  return { center, world, offer, fetchOffer, downloads, installed };
}

test('an optional update asks once by itself, a forced one at every check', async () => {
  const { center, offer, fetchOffer } = setUp();
  // The second call joins the first, hence two results from one fetch.
  expect(await Promise.all([center.check(), center.check()])).toEqual(['available', 'available']);
  expect(fetchOffer).toHaveBeenCalledOnce();
  expect(center.value.box).toBe('prompt');
  center.close();
  await center.check();
  // The version has been offered once, so this check finds it but leaves the dialog closed; the
  // tap on the row below opens it.
  expect(center.value.box).toBeUndefined();
  await center.rowTap();
  expect(center.value.box).toBe('prompt');
  // Without an `androidUrl` the box is `nourl`, and with the minimum above 0.1.34 the offer is
  // forced, so `close` has no effect.
  offer({ version: '0.2.0', minVersion: '0.2.0' });
  await center.check();
  center.close();
  expect(center.value).toMatchObject({ box: 'nourl', offer: { forced: true } });
});

test('a download in sight installs by itself', async () => {
  const { center, downloads, installed } = setUp();
  await center.check();
  await center.update();
  await settle();
  downloads[0]?.onProgress(1, 10);
  downloads[0]?.onProgress(5, 10);
  // The first progress shows at once; the second, at the same moment, is held back until 250 ms
  // have passed.
  expect(center.value).toMatchObject({ box: 'dl', phase: 'running', received: 1, total: 10 });
  await vi.advanceTimersByTimeAsync(250);
  expect(center.value.received).toBe(5);
  await downloads[0]?.end();
  // `received` becomes the total of 10, although the last progress said 5.
  expect(center.value).toMatchObject({ box: 'ready', phase: 'done', received: 10 });
  // The pause before installing is 300 ms: nothing at 299, the package at the next.
  await vi.advanceTimersByTimeAsync(299);
  expect(installed).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(installed).toEqual(['0.2.0.apk']);
});

test('a download out of sight waits for the member', async () => {
  const { center, downloads, installed } = setUp();
  await center.check();
  await center.update();
  // With the box closed the download goes on, but its end starts no timer for installing.
  center.close();
  await downloads[0]?.end();
  await vi.advanceTimersByTimeAsync(minute);
  expect(center.value.box).toBe('ready');
  expect(installed).toEqual([]);
  await center.install();
  expect(installed).toEqual(['0.2.0.apk']);
});

test('a cancelled download can be taken up again', async () => {
  const { center, downloads } = setUp();
  await center.check();
  await center.update();
  center.cancelDownload();
  await settle();
  expect(downloads[0]?.cancelled.aborted).toBe(true);
  expect(center.value).toMatchObject({ phase: 'paused', box: 'prompt' });
  await center.update();
  // No package was completed, so the second tap starts another download.
  expect(downloads).toHaveLength(2);
});

test('a package that is not the offered one is thrown away', async () => {
  const { center, world, downloads, installed } = setUp();
  // The offer says 0.2.0, so the check after the download fails, and the package is deleted
  // without being installed.
  world.versionName = '9.9.9';
  await center.check();
  await center.update();
  await downloads[0]?.end();
  await vi.advanceTimersByTimeAsync(minute);
  expect(center.value).toMatchObject({ phase: 'failed', failure: 'broken', box: 'fail' });
  expect([...world.here, ...installed]).toEqual([]);
});

test('a failed download says why', async () => {
  const { center, downloads } = setUp();
  await center.check();
  await center.update();
  await downloads[0]?.end(new AppUpdateDownloadError('space', 300));
  expect(center.value).toMatchObject({ box: 'fail', failure: 'space', needBytes: 300 });
});

test('another offer ends the download of the last one; none closes the dialog', async () => {
  const { center, offer, downloads } = setUp();
  await center.check();
  await center.update();
  offer({ version: '0.3.0', androidUrl: '/b.apk' });
  await center.check();
  // The new version stops the old download and starts from phase `none` with a fitting box.
  expect(downloads[0]?.cancelled.aborted).toBe(true);
  expect(center.value).toMatchObject({ phase: 'none', box: 'prompt', offer: { version: '0.3.0' } });
  offer(null);
  expect(await center.check()).toBe('none');
  expect(center.value).toMatchObject({ offer: undefined, box: undefined });
});

test('without the right to install, the update goes on once the member comes back with it', async () => {
  const { center, world, downloads } = setUp();
  world.allowed = false;
  await center.check();
  await center.update();
  expect(center.value.box).toBe('perm');
  for (const allowed of [false, true]) {
    // Needed in every round, because a return to the app uses up the mark that the settings were
    // opened.
    await center.openSettings();
    center.setForeground(false);
    world.allowed = allowed;
    center.setForeground(true);
    await settle();
    // The first return lacks the right and shows the error; the second has it and goes on to the
    // download without another tap.
    expect(center.value).toMatchObject(allowed ? { box: 'dl' } : { box: 'perm', permError: true });
  }
  expect(downloads).toHaveLength(1);
});

test('a package that is here already is offered for installing', async () => {
  const { center, world } = setUp();
  world.here.add('0.2.0');
  await center.check();
  expect(center.value).toMatchObject({ phase: 'done', box: 'ready' });
});

test('a tap does not wait for ever for the newest offer', async () => {
  const { center, world, downloads } = setUp();
  await center.check();
  // Set after the first check, so only the check made by the tap hangs. The tap gives up on it
  // after 3000 ms and goes on with the offer it knows.
  world.silent = true;
  const update = center.update();
  await vi.advanceTimersByTimeAsync(2999);
  expect(downloads).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  await update;
  expect(downloads).toHaveLength(1);
});

test('a return to the app checks again after an hour', async () => {
  const { center, fetchOffer } = setUp();
  await center.check();
  // The first return comes 59 minutes after the check and fetches nothing; one more minute makes
  // the hour, so two fetches in all.
  for (const wait of [59, 1]) {
    center.setForeground(false);
    vi.advanceTimersByTime(wait * minute);
    center.setForeground(true);
    await settle();
  }
  expect(fetchOffer).toHaveBeenCalledTimes(2);
});

// With 0.1.34 running, only an older last version counts as an update. A first start, the same
// version and a step back from 0.2.0 do not, yet the running version is stored in each case.
test.each([
  [undefined, undefined],
  ['0.1.33', '0.1.34'],
  ['0.1.34', undefined],
  ['0.2.0', undefined],
])('a start after version %s', async (lastRun, updatedTo) => {
  const { center, world } = setUp();
  world.lastRun = lastRun;
  expect(await center.startup()).toBe(updatedTo);
  expect(world.lastRun).toBe('0.1.34');
});
