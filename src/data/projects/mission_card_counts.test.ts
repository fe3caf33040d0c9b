/*
 * Tests MissionCardCounts with fetches that are answered by hand, so that a test can act while one
 * is still on its way. The counts, the list of fetches and the listener are renewed before each
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ProjectTaskCounts } from '../../protocol/project_task_counts';
import { MissionCardCounts } from './mission_card_counts';

let counts: MissionCardCounts;
/** The fetches on their way, oldest first; each is answered with how many tasks are done. */
let fetches: ((done: number | undefined) => void)[];
const heard = vi.fn();

beforeEach(() => {
  fetches = [];
  heard.mockReset();
  counts = new MissionCardCounts(
    () =>
      new Promise((resolve) => {
        fetches.push((done) => resolve(done === undefined ? done : ProjectTaskCounts.of({ done })));
      }),
  );
  counts.listen(heard);
});

async function answer(done: number | undefined): Promise<void> {
  fetches.at(-1)?.(done);
  // The timer fires after the pending promise callbacks, so the answer has been taken in once this
  // returns.
  await new Promise((resolve) => setTimeout(resolve));
}

test('a version is fetched once, and a newer one after it', async () => {
  counts.want('m', 2);
  counts.want('m', 4);
  // The lower 3 does not replace the wanted 4: after the fetch for 2, a single one for 4 follows.
  counts.want('m', 3);
  expect(fetches).toHaveLength(1);
  await answer(1);
  expect(counts.latest('m')?.done).toBe(1);
  expect(fetches).toHaveLength(2);
  await answer(2);
  counts.want('m', 4);
  expect(fetches).toHaveLength(2);
  expect(counts.latest('m')?.done).toBe(2);
  expect(heard).toHaveBeenCalledTimes(2);
});

test('a version that failed is not asked for again, a newer one is', async () => {
  counts.want('m', 2);
  await answer(undefined);
  counts.want('m', 2);
  expect(fetches).toHaveLength(1);
  counts.want('m', 3);
  expect(fetches).toHaveLength(2);
  expect(heard).not.toHaveBeenCalled();
});

test('an answer for a member who signed out is dropped', async () => {
  counts.want('m', 2);
  counts.clear();
  await answer(1);
  expect(counts.latest('m')).toBeUndefined();
  counts.want('m', 2);
  // Clearing dropped the entry, so the same version is fetched anew.
  expect(fetches).toHaveLength(2);
});
