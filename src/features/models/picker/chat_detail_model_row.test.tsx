/*
 * Mounts the model row and the vendor icon in a test app and compares their text, size and
 * drawing. Each test gets its own container, in which the vendor catalogue is held back until the
 * test calls `arrive`, so the state before it can be looked at too. The row's wording is checked
 * together with `modelFootOf`, since both must agree on the same model.
 */
import { expect, test, vi } from 'vitest';
import { override, ProviderContainer } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { modelVendors } from '../../../data/models/model_providers';
import { ModelVendorCatalogStore } from '../../../data/models/model_vendor_catalog_store';
import { MemoryFileStore } from '../../../platform/memory_file_store';
import { AgentModelView } from '../../../protocol/model';
import { ModelVendorCatalog } from '../../../protocol/model_vendor';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ChatDetailModelRow, modelFootOf } from './chat_detail_model_row';
import { ModelVendorIcon } from './model_vendor_icon';

const circle = '<svg viewBox="0 0 24 24"><circle r="12" fill="currentColor"/></svg>';
const catalog = ModelVendorCatalog.fromJson({
  version: '1',
  vendors: [
    { id: 'round', svg: circle, mono: true },
    { id: 'broken', svg: '<svg><' },
  ],
});

function makeContainer() {
  let arrive = () => {};
  // The promise runs its function at once, so `arrive` is already the one that resolves when the
  // container is handed back.
  const result = new Promise<{ catalog: ModelVendorCatalog; etag: undefined }>((resolve) => {
    arrive = () => resolve({ catalog, etag: undefined });
  });
  const files = new MemoryFileStore();
  const vendors = new ModelVendorCatalogStore({ fetch: () => result, files, now: Date.now });
  // Not awaited, because the fetch given to the store settles only after `arrive`.
  void vendors.start();
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(modelVendors, vendors),
  ]);
  return { container, arrive };
}

const usable = AgentModelView.of({
  modelRef: 'om_1',
  modelName: 'Tide',
  modelProvider: '云杉',
  modelState: 'ok',
});

test.each<[AgentModelView, string, string | undefined]>([
  [usable, '模型Tide云杉', undefined],
  [AgentModelView.of({}), '模型已失效', '原模型已从可用集移除，请重新选择'],
  [{ ...usable, modelManaged: 'self' }, '模型由宿主配置', '宿主自管模型，平台切换无效'],
])('the row of an agent with %o', async (model, text, foot) => {
  const choose = vi.fn();
  const { container } = makeContainer();
  const row = <ChatDetailModelRow model={model} onClick={choose} />;
  const { screen } = await showOverlayApp(row, container);
  // Skips the two characters of the title: '模型Tide云杉' is looked up as 'Tid', '模型已失效' as '已失效'.
  await expect.element(screen.getByText(text.slice(2, 5))).toBeVisible();
  // A row that its host manages gets no tap handler, so no button is expected around the title.
  expect(screen.getByText('模型', { exact: true }).element().closest('button')?.textContent).toBe(
    model.modelManaged ? undefined : text,
  );
  expect(modelFootOf(model, true)).toBe(foot);
});

test('logos come when the catalogue does; a cube stands for those that cannot be drawn', async () => {
  const { container, arrive } = makeContainer();
  const { screen } = await showOverlayApp(
    ['round', 'broken', undefined].map((vendorId) => (
      <div key={`${vendorId}`} data-testid={`${vendorId}`}>
        <ModelVendorIcon vendorId={vendorId} size={20} />
      </div>
    )),
    container,
  );
  const drawn = () =>
    ['round', 'broken', 'undefined'].map((id) => {
      const { firstElementChild: icon } = screen.getByTestId(id).element();
      // Checked on every read, so the place of a logo must measure 20 by 20 before the catalogue
      // comes as well as after.
      expect(icon?.getBoundingClientRect()).toMatchObject({ width: 20, height: 20 });
      return icon?.querySelector('img, svg')?.tagName;
    });
  expect(drawn()).toEqual([undefined, undefined, undefined]);
  arrive();
  await expect.poll(drawn).toEqual(['IMG', 'svg', 'svg']);
  const image = screen.getByTestId('round').element().querySelector('img');
  // An `img` tag alone would also be there for a picture that fails to load; a natural width shows
  // that it was decoded.
  await expect.poll(() => image?.naturalWidth).toBeGreaterThan(0);
});
