import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';

test.each(['SIGTERM', 'SIGKILL'] as const)('the server ends with npm at a %s', async (signal) => {
  const npm = spawn('npm', ['run', 'dev'], {
    env: { ...process.env, PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true,
  });
  onTestFinished(() => {
    try {
      process.kill(-Number(npm.pid));
    } catch {
      // All of them have ended.
    }
  });
  let printed = '';
  npm.stdout.on('data', (text) => {
    printed += text;
  });
  await expect.poll(() => printed, { timeout: 30_000 }).toContain('Accounts');

  npm.kill(signal);
  // Open until the last process that writes to it has ended.
  await once(npm.stdout, 'close', { signal: AbortSignal.timeout(10_000) });
});

test.each([{ PORT: 'abc' }, { PORT: '0', HOST: 'nowhere.invalid' }])(
  'a server that cannot listen says so in one line: %o',
  (settings) => {
    const { status, stderr } = spawnSync('node', ['scripts/start.mjs'], {
      env: { ...process.env, ...settings },
      encoding: 'utf8',
    });
    expect(stderr).toMatch(/^The server can't listen .*\n$/);
    expect(status).toBe(1);
  },
);
