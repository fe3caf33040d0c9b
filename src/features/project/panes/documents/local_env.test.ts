/*
 * Drives LocalEnv against a fake source whose watchers sit in a set, so the test decides when a
 * value or an error arrives and can count the open subscriptions.
 */
import { expect, test } from 'vitest';
import type { FeedWatcher } from '../../../../data/projects/shared_feed';
import type { ProjectLocalEnvView } from '../../../../protocol/my_settings';
import { LocalEnv } from './local_env';

test('only what was never read has failed; another try ends with the first answer', async () => {
  const watchers = new Set<FeedWatcher<ProjectLocalEnvView>>();
  const watchLocalEnv = (_: string, watcher: FeedWatcher<ProjectLocalEnvView>) => {
    watchers.add(watcher);
    return () => watchers.delete(watcher);
  };
  const tell = (env?: ProjectLocalEnvView) => {
    for (const watcher of watchers) {
      if (env) watcher.onValue(env);
      else watcher.onError?.(new Error());
    }
  };
  const env = new LocalEnv({ watchLocalEnv }, 'p');
  const first = env.load();
  tell();
  await first;
  expect(env.failed.value).toBe(true);

  const again = env.load();
  // The second load ended the first watch before it began its own, so one watcher is left, not
  // two.
  expect(watchers.size).toBe(1);
  tell({ localEnvPrompt: '仓库在 ~/work', updatedAt: 1 });
  await again;
  // This error comes after a value, so it must leave the value and `failed` as they are.
  tell();
  expect([env.failed.value, env.value.value?.localEnvPrompt]).toEqual([false, '仓库在 ~/work']);
  env.dispose();
  expect(watchers.size).toBe(0);
});
