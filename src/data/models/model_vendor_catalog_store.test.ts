import { expect, test, vi } from 'vitest';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { ModelVendorCatalog } from '../../protocol/model_vendor';
import { ModelVendorCatalogStore } from './model_vendor_catalog_store';

const catalogOf = (version: string) =>
  ModelVendorCatalog.fromJson({ version, vendors: [{ id: 'tide', name: 'Tide', svg: '<svg/>' }] });
const resultOf = (version: string) => ({ catalog: catalogOf(version), etag: `"${version}"` });

function makeStore(files = new MemoryFileStore()) {
  const clock = { now: 1000 };
  const fetch = vi.fn<(etag?: string) => Promise<ReturnType<typeof resultOf> | undefined>>();
  const store = new ModelVendorCatalogStore({ fetch, files, now: () => clock.now });
  const told = vi.fn();
  store.listen(told);
  return { store, fetch, files, clock, told };
}

test('the catalogue is kept on the device, and fetched again only when it has changed', async () => {
  const first = makeStore();
  first.fetch.mockResolvedValue(resultOf('1'));
  await Promise.all([first.store.start(), first.store.start()]);
  expect(first.fetch.mock.calls).toEqual([[undefined]]);

  const next = makeStore(first.files);
  next.fetch.mockImplementation(async () => {
    expect(next.store.catalog).toEqual(catalogOf('1'));
    return resultOf('2');
  });
  await next.store.start();
  expect(next.fetch.mock.calls).toEqual([['"1"']]);
  expect(next.store).toMatchObject({ catalog: catalogOf('2'), phase: 'ready', arrivedLate: false });
  // The logos on screen stay as they are.
  expect(next.told).toHaveBeenCalledOnce();
  next.fetch.mockRejectedValue(new Error('offline'));
  await next.store.start();
  expect(next.store.phase).toBe('ready');
});

test.each(['{', '{"etag":"x","catalog":{"version":""}}', '[]'])(
  'a stored catalogue that reads %s counts for nothing',
  async (text) => {
    const files = new MemoryFileStore();
    const file = await files.create('model_vendor_catalog.json');
    await file.write(text);
    await file.close();
    const { store, fetch } = makeStore(files);
    fetch.mockResolvedValue(undefined);
    await store.start();
    expect(fetch).toHaveBeenCalledWith(undefined);
    expect(store.phase).toBe('failed');
  },
);

test('after a failure another try waits half a minute', async () => {
  const { store, fetch, clock, told } = makeStore();
  fetch.mockImplementationOnce(async () => {
    clock.now += 201;
    throw new Error('offline');
  });
  await store.start();
  expect(store).toMatchObject({ phase: 'failed', arrivedLate: true });
  clock.now = 1000 + 29_999;
  store.retryIfFailed();
  expect(fetch).toHaveBeenCalledOnce();
  clock.now++;
  fetch.mockResolvedValue(resultOf('1'));
  store.retryIfFailed();
  await vi.waitFor(() => expect(store.phase).toBe('ready'));
  expect(told).toHaveBeenCalledOnce();
});
