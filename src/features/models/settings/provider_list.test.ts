/*
 * Checks how `ProviderList` merges local changes with answers that come late, out of date or not
 * at all. `open` builds a list on a fake client whose calls stay pending, and each test settles
 * them by number, which fixes the order of changes and answers exactly.
 */
import { expect, test, vi } from 'vitest';
import { ProviderConfigView, ProviderModelConfigView } from '../../../protocol/provider_config';
import { ProviderList, type ProviderPages } from './provider_list';

const provider = (id: string, models: readonly string[] = []) =>
  ProviderConfigView.fromJson({ id, name: id, models: models.map((id) => ({ id, modelId: id })) });
const pageOf = (ids: readonly string[], nextCursor?: string) => ({
  items: ids.map((id) => provider(id)),
  nextCursor,
});

/** Each call waits until the test answers it. */
function open() {
  // Filled in call order, since a promise runs its executor at once: `answers[0]` settles the
  // first request. Calling an entry without a page rejects that request.
  const answers: ((page: ReturnType<typeof pageOf> | undefined) => void)[] = [];
  const pageProviderConfigs = vi.fn<ProviderPages['pageProviderConfigs']>(
    () =>
      new Promise((resolve, reject) => {
        answers.push((page) => (page ? resolve(page) : reject(new Error('cut'))));
      }),
  );
  const list = new ProviderList({ pageProviderConfigs });
  const answer = async (call: number, page?: ReturnType<typeof pageOf>) => {
    answers[call]?.(page);
    // A timer fires after the pending promise callbacks, so the list has dealt with the answer
    // before the test goes on.
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { list, answer, asked: () => pageProviderConfigs.mock.calls.map(([page]) => page) };
}
const shown = (list: ProviderList) => list.providers.map(({ id }) => id).join('');

test('a new provider shows at once, also in place of a failure; the server then says where it belongs', async () => {
  const { list, answer, asked } = open();
  void list.load();
  await answer(0);
  expect(list.phase).toBe('failed');
  list.providerCreated(provider('b'));
  expect([list.phase, shown(list)]).toEqual(['ready', 'b']);
  // The reload knew only b, so a counts as born when the answer brings both, while b merely moves
  // to second place.
  await answer(1, pageOf(['a', 'b']));
  expect(shown(list)).toBe('ab');
  expect([list.isBorn('a'), list.isBorn('b')]).toEqual([true, false]);
  expect(asked()).toEqual([undefined, { limit: 50 }]);
});

test('an answer that is older than a change is not shown', async () => {
  const { list, answer } = open();
  void list.load();
  await answer(0, { items: [provider('a', ['m']), provider('b')], nextCursor: undefined });
  void list.reload();
  list.deleted('b');
  // `deleted` has raised the request number since call 1 was made, so this page is dropped: c does
  // not appear, and b stays as a leaving row.
  await answer(1, pageOf(['a', 'b', 'c']));
  expect([shown(list), list.isLeaving('b')]).toEqual(['ab', true]);
  list.rowGone('b');
  expect(shown(list)).toBe('a');
  const model = ProviderModelConfigView.fromJson({ id: 'm', modelId: 'm', name: 'new' });
  list.modelSaved('a', model);
  // Call 2 came from `rowGone`, and `modelSaved` has since started call 3, so this page without
  // models is ignored. Call 3 then fails, which also leaves the saved model in place.
  await answer(2, pageOf(['a']));
  expect(list.providers[0]?.models).toEqual([model]);
  await answer(3);
  expect(list.providers[0]?.models).toEqual([model]);
});

test('further pages bring only what is new; a failed one can be asked for again', async () => {
  const { list, answer, asked } = open();
  void list.load();
  await answer(0, pageOf(['a', 'b'], 'next'));
  const failed = list.more();
  expect(list.loadingMore).toBe(true);
  // The failure keeps the cursor, so the next `more` asks for the same page. Of its b and c only c
  // is added.
  await answer(1);
  expect([await failed, list.loadingMore, list.hasMore]).toEqual([false, false, true]);
  void list.more();
  await answer(2, pageOf(['b', 'c']));
  expect([shown(list), list.hasMore]).toEqual(['abc', false]);
  expect(asked()[2]).toEqual({ limit: 50, cursor: 'next' });
});
