import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SteadyReads } from '../link/steady_reads';
import { SharedFeed } from './shared_feed';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ignore = () => {};

/** A feed whose answers come when the test says so: a record, or none for a failure. */
function newFeed() {
  const answers: ((record?: { text: string }) => void)[] = [];
  const feed = new SharedFeed({
    fetch: () =>
      new Promise<{ text: string }>((resolve, reject) => {
        answers.push((record) => (record ? resolve(record) : reject(new Error('no network'))));
      }),
    onWatched: ignore,
    onLeft: ignore,
    reads: new SteadyReads(),
  });
  const answer = async (text?: string) => {
    answers.shift()?.(text === undefined ? undefined : { text });
    await vi.advanceTimersByTimeAsync(0);
  };
  return { feed, answer };
}

test('news that cannot be read is reported, though a try that nobody asked for comes in between', async () => {
  const { feed, answer } = newFeed();
  const onError = vi.fn();
  feed.watch({ onValue: ignore, onError });
  await answer();
  expect(onError).toHaveBeenCalledTimes(1);

  void feed.reload();
  await vi.advanceTimersByTimeAsync(1000);
  await answer();
  await answer();
  expect(onError).toHaveBeenCalledTimes(2);
});

test('the answer to something else does not keep away what was read meanwhile', async () => {
  const { feed, answer } = newFeed();
  feed.watch({ onValue: ignore });
  await answer('旧的');
  void feed.reload();
  feed.put({ text: '这里存的' });
  await answer('别处后来存的');
  await answer('别处后来存的');
  expect(feed.value).toEqual({ text: '别处后来存的' });
});
