import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SteadyReads } from '../link/steady_reads';
import { SharedFeed } from './shared_feed';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('news that cannot be read is reported, though a try that nobody asked for comes in between', async () => {
  const answers: ((works: boolean) => void)[] = [];
  const fetch = () =>
    new Promise<object>((resolve, reject) => {
      answers.push((works) => (works ? resolve({}) : reject(new Error('no network'))));
    });
  const onError = vi.fn();
  const ignore = () => {};
  const feed = new SharedFeed({
    fetch,
    onWatched: ignore,
    onLeft: ignore,
    reads: new SteadyReads(),
  });
  const answer = async (works: boolean) => {
    answers.shift()?.(works);
    await vi.advanceTimersByTimeAsync(0);
  };
  feed.watch({ onValue: ignore, onError });
  await answer(false);
  expect(onError).toHaveBeenCalledTimes(1);

  void feed.reload();
  await vi.advanceTimersByTimeAsync(1000);
  await answer(false);
  await answer(false);
  expect(onError).toHaveBeenCalledTimes(2);
});
