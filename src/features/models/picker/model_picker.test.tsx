/*
 * Drives the model picker through `useModelPicker`, from the tap that opens it to the value its
 * promise gives back. `showPicker` supplies a fake client whose answers a test replaces before it
 * opens the sheet, since reading starts with the sheet. The tests then look at three outcomes: the
 * picked model, `undefined` when the agent keeps its model, and the toast when a change is
 * refused. Others cover search, late or failing reads, and the layout around the keyboard and the
 * anchor row.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { override, ProviderContainer } from '../../../core/providers';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import * as DataProviders from '../../../data/data_providers';
import {
  AgentModelView,
  PlatformModelPublicView,
  SubscriptionModelsView,
  type UserProviderView,
} from '../../../protocol/model';
import { showOverlayApp, touch } from '../../../widgets/overlays/overlay_test_app';
import { type ModelPickerRequest, type PickedModel, useModelPicker } from '../open';

const current = AgentModelView.of({ modelRef: 'p1', modelState: 'ok' });
/**
 * Twenty models, so that their late arrival would clearly change the height of a list that is free
 * to grow.
 */
const subscription = SubscriptionModelsView.fromJson({
  state: 'ok',
  models: Array.from({ length: 20 }, (_, i) => ({ modelRef: `sub:${i}`, name: `Plan ${i}` })),
});

async function showPicker(request: Partial<ModelPickerRequest> = {}) {
  // By default the member has no providers and the shared models fail, which must not matter: the
  // sheet still offers Pro and Lite. Pro is the agent's current model.
  const client = {
    listProviders: vi.fn(async () => [] as readonly UserProviderView[]),
    listMySharedModels: vi.fn(() => Promise.reject(new Error('offline'))),
    listPlatformModels: vi.fn(async () =>
      PlatformModelPublicView.listFromJson([
        { id: 'p1', name: 'Pro' },
        { id: 'p2', name: 'Lite' },
      ]),
    ),
    listSubscriptionModels: vi.fn(async () => SubscriptionModelsView.fromJson({})),
    updateAgentModelRef: vi.fn<(id: string, ref: string) => Promise<AgentModelView>>(),
    getAgent: vi.fn(async () => current),
    fetchModelVendors: () => Promise.reject(new Error('offline')),
  };
  // The cast hides that only the calls listed above exist; a picker that calls another client
  // method needs it added there.
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override(DataProviders.restClient, client as unknown as KelvoRestClient),
  ]);
  const picked = vi.fn<(model: PickedModel | undefined) => void>();
  // The hook reads the page stack from context, so it has to be called by a component inside the
  // app.
  function Opener() {
    const pickModel = useModelPicker();
    // `request` is spread last, so a test can replace even `current`.
    const open = () => pickModel({ agentId: 'a', current, ...request }).then(picked);
    return (
      <button type="button" onClick={() => void open()}>
        打开
      </button>
    );
  }
  const app = await showOverlayApp(<Opener />, container);
  const open = async () => {
    await app.screen.getByText('打开').click();
    // Waits for the layer to come to rest, so that the steps after it do not meet a sheet that is
    // still moving.
    await expect.poll(() => app.stack.layers.value[0]?.phase).toBe('standing');
  };
  return { ...app, client, picked, open };
}

test('nothing can be touched or left until the agent has its new model', async () => {
  const { screen, client, picked, open, browser } = await showPicker();
  let answer = (_: AgentModelView) => {};
  // Keeps the change unanswered until the test calls `answer`, which holds the picker in its busy
  // state.
  client.updateAgentModelRef.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  await open();
  const other = screen.getByRole('button', { name: 'Lite' });
  await other.click();
  // A click on the DOM element itself does not wait for the button to be enabled, so it lands
  // while the first change is pending. The single recorded call below proves that it was dropped.
  (other.element() as HTMLElement).click();
  await expect.element(other).toHaveAttribute('aria-busy', 'true');
  // Going back must not close the sheet either: the picker would answer before the outcome of the
  // change is known.
  await browser.back();
  expect(picked).not.toHaveBeenCalled();
  expect(client.updateAgentModelRef.mock.calls).toEqual([['a', 'p2']]);
  const agent = AgentModelView.of({ modelRef: 'p2' });
  answer(agent);
  await expect.poll(() => picked.mock.calls).toEqual([[{ agent, name: 'Lite' }]]);
});

test('a refused change leaves the choice open, and the current model just closes it', async () => {
  const { screen, client, picked, open, toast } = await showPicker();
  const refusal = new KelvoApiError({ status: 409, error: '这个模型已经下线' });
  client.updateAgentModelRef.mockRejectedValue(refusal);
  await open();
  await screen.getByRole('button', { name: 'Lite' }).click();
  await expect.poll(() => toast.pill.value?.toast.text).toBe('这个模型已经下线');
  // Pro is 'p1', which the agent still has after the refusal. The tap therefore closes the sheet
  // with `undefined` and sends nothing, and the count of changes stays at one.
  await screen.getByRole('button', { name: 'Pro' }).click();
  await expect.poll(() => picked.mock.calls).toEqual([[undefined]]);
  expect(client.updateAgentModelRef).toHaveBeenCalledOnce();
});

test('models that could not be read come by themselves', async () => {
  const { screen, client, open } = await showPicker();
  const failure = KelvoApiError.noReply();
  // Only the first read fails. The reason is shown, and a repeated read then replaces it with the
  // models without a tap.
  client.listProviders.mockRejectedValueOnce(failure);
  await open();
  await expect.element(screen.getByText(failure.error)).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Lite' })).toBeVisible();
});

test('the model counts as chosen when only the word for it got lost', async () => {
  const { screen, client, picked, open } = await showPicker();
  // No reply leaves open whether the server made the change, so the agent is read again. Its model
  // is 'p2', the one asked for, and the pick counts as done.
  client.updateAgentModelRef.mockRejectedValue(KelvoApiError.noReply());
  const agent = AgentModelView.of({ modelRef: 'p2', modelState: 'ok' });
  client.getAgent.mockResolvedValue(agent);
  await open();
  await screen.getByRole('button', { name: 'Lite' }).click();
  await expect.poll(() => picked.mock.calls).toEqual([[{ agent, name: 'Lite' }]]);
});

test('a short pull at its head closes the sheet', async () => {
  const { screen, picked, open } = await showPicker();
  await open();
  const title = await screen.getByRole('heading', { name: '选择模型' }).findElement();
  await touch(title, [
    { y: 80, ms: 200 },
    { y: 80, ms: 150 },
  ]);
  // Closing by a pull gives the same answer as choosing the current model: nothing changed.
  await expect.poll(() => picked.mock.calls).toEqual([[undefined]]);
});

test('an agent whose host chooses the model is not changed', async () => {
  const { screen, client, open, toast } = await showPicker({
    current: { ...current, modelManaged: 'self' },
  });
  await open();
  await screen.getByRole('button', { name: 'Lite' }).click();
  await expect
    .poll(() => toast.pill.value?.toast.text)
    .toBe('该 Agent 的模型由宿主自管，无法在此切换');
  expect(client.updateAgentModelRef).not.toHaveBeenCalled();
});

test('however low the room above the keyboard, the search shows what it finds there', async () => {
  const { screen, open, metrics } = await showPicker();
  await open();
  const search = screen.getByRole('textbox', { name: '搜索模型' });
  await search.fill('pro');
  const room = 190;
  // Leaves 190 pixels above the keyboard whatever the window's height: at 800 the keyboard would
  // take 610.
  metrics.value = { ...metrics.value, keyboard: metrics.value.height - room };
  const bottomOf = (element: Element) => element.getBoundingClientRect().bottom;
  const found = screen.getByRole('button', { name: 'Pro' });
  await expect.poll(() => bottomOf(found.element())).toBeLessThanOrEqual(room);
  // Matches neither name, so the message about an empty result has to fit into the same room.
  await search.fill('keins');
  const nothing = screen.getByRole('status').getByText(/^没有名称包含/);
  await expect.poll(() => bottomOf(nothing.element())).toBeLessThanOrEqual(room);
});

test('a search leaves what it finds, or says that there is nothing', async () => {
  const { screen, open } = await showPicker();
  await open();
  const hint = screen.getByText('还没有自己的模型');
  await expect.element(hint).toBeVisible();
  const field = screen.getByTestId('mp-search');
  // Spaces and case do not count: ' LI' is searched as 'li', which is in Lite but not in Pro.
  await field.fill(' LI');
  await expect.poll(() => screen.getByRole('button', { name: 'Pro' }).elements()).toEqual([]);
  // The hint about having no models of one's own is not shown next to search results.
  expect(hint.elements()).toEqual([]);
  await field.fill(' gpu ');
  await expect.element(screen.getByText('没有名称包含「gpu」的模型')).toBeVisible();
});

test('without the own providers there is no choice, only the reason', async () => {
  const { screen, client, open } = await showPicker();
  // Fails on every try, so a repeated read cannot bring the models in while the test looks.
  client.listProviders.mockRejectedValue(new Error('broken'));
  await open();
  await expect.element(screen.getByText('网络连接失败，请稍后重试')).toBeVisible();
  expect(screen.getByTestId('mp-search').elements()).toEqual([]);
});

test('a popover over its row keeps its top when the models of a subscription come late', async () => {
  const anchor = new DOMRect(100, 700, 200, 52);
  const { screen, client, open, stack } = await showPicker({ anchor });
  let answer = (_: SubscriptionModelsView) => {};
  client.listSubscriptionModels.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  await open();
  const title = screen.getByRole('heading', { name: '选择模型' });
  await expect.element(screen.getByText('Lite')).toBeVisible();
  // The top is measured only once the first models are shown and the popover rests; before that it
  // could move for other reasons.
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  const { top } = title.element().getBoundingClientRect();
  answer(subscription);
  // Exact, because 'Plan 1' is also the start of 'Plan 10' to 'Plan 19'. The row need only exist,
  // as it may lie below the visible part of the list.
  await expect.element(screen.getByText('Plan 1', { exact: true })).toBeInTheDocument();
  expect(title.element().getBoundingClientRect().top).toBe(top);
});
