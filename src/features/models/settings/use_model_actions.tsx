/*
 * Gives the page its actions: opening the sheets, deleting, and starting model tests. Actions that
 * open a sheet follow one path: stop when offline, wait for the sheet's result, stop if there is
 * none or the page is no longer shown, then report and change `own.list`. Saved changes go into
 * the list first and a refresh follows, while a deletion needs the server's consent before the row
 * goes. `tests` is shared with the cards, so forgetting a result here concerns what they show.
 */
import { useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useIsShown } from '../../../core/use_is_shown';
import type { OwnProviders } from '../../../data/models/own_providers';
import type {
  DeleteAffectResult,
  ProviderConfigView,
  ProviderModelConfigView,
} from '../../../protocol/provider_config';
import { useFormSheet } from '../../../widgets/forms/use_form_sheet';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import type { ModelFormValues } from './model_form';
import { ModelSheet } from './model_sheet';
import type { ModelTests } from './model_tests';
import type { ProviderFormValues } from './provider_form';
import { ProviderSheet } from './provider_sheet';
import type { ModelsSheetResult } from './sheet_result';

/**
 * Derived from the hook, so an action added to the returned object is available to the cards
 * without a second declaration.
 */
export type ModelActions = ReturnType<typeof useModelActions>;

/** What the member can do on the page. It shows at once; the server then says where things belong. */
export function useModelActions(own: OwnProviders, tests: ModelTests) {
  const { list } = own;
  const reports = useReports();
  const isOffline = useOfflineGuard();
  const isShown = useIsShown();
  /** The provider that was created last: the member is to see it. */
  const [created, setCreated] = useState<string>();

  const showProvider = useFormSheet<ProviderFormValues>('provider', 'apiKey');
  const showModel = useFormSheet<ModelFormValues>('model', 'key');
  // A stored provider's sheet goes by its id; creating one uses the single key 'new'.
  const openProvider = (provider?: ProviderConfigView) =>
    showProvider<ModelsSheetResult<ProviderConfigView>>(provider?.id ?? 'new', (form) => (
      <ProviderSheet {...form} own={own} provider={provider} />
    ));
  // The key for a new model contains the provider's id, 'new.p1' for a provider p1, so unfinished
  // models of two providers do not share a key.
  const openModel = (provider: ProviderConfigView, model?: ProviderModelConfigView) =>
    showModel<ModelsSheetResult<ProviderModelConfigView>>(
      model?.id ?? `new.${provider.id}`,
      (form) => <ModelSheet {...form} own={own} provider={provider} model={model} />,
    );

  // The local change comes first so that it need not wait for the refresh, which is not awaited.
  const putProvider = (provider: ProviderConfigView) => {
    list.upsert(provider);
    void list.refresh();
  };
  const changeModels = (
    providerId: string,
    change: (models: readonly ProviderModelConfigView[]) => readonly ProviderModelConfigView[],
  ) => {
    // Looks the provider up again, because the list may have changed while the sheet was open and
    // the caller's copy would bring old fields back. If it is no longer listed, nothing is
    // changed.
    const provider = list.items.find(({ id }) => id === providerId);
    if (provider) putProvider({ ...provider, models: change(provider.models) });
  };

  /** Whether it is gone. */
  async function remove(kind: '厂商' | '模型', call: Promise<DeleteAffectResult | undefined>) {
    try {
      // An answer without a body or without a number counts as 0 agents, and the report then
      // leaves them out.
      const { affectedAgents = 0 } = (await call) ?? {};
      if (!isShown()) return false;
      const affected = affectedAgents > 0 ? `，${affectedAgents} 个 Agent 需重新选择模型` : '';
      reports.done(`${kind}已删除${affected}`);
      return true;
    } catch (error) {
      // The caller gets false and leaves the list as it is, so the row stays and deletion can be
      // tried again.
      reports.failed(FailText.headed(error, '删除失败'));
      return false;
    }
  }

  return {
    created,
    async newProvider() {
      if (isOffline()) return;
      const result = await openProvider();
      if (result?.action !== 'saved' || !isShown()) return;
      reports.done(`厂商「${result.value.name}」已创建`);
      // Set before the provider enters the list, so its card can mount already marked as the
      // created one and scroll into view.
      setCreated(result.value.id);
      putProvider(result.value);
    },
    async editProvider(provider: ProviderConfigView) {
      if (isOffline()) return;
      const result = await openProvider(provider);
      if (!result || !isShown()) return;
      if (result.action === 'delete') {
        // The request is made here, after the sheet has closed; the row is taken out only once
        // `remove` answers true.
        if (!(await remove('厂商', own.remove(provider.id)))) return;
        list.remove(provider.id);
        void list.refresh();
        return;
      }
      reports.done('已保存');
      // The address or key may have changed, and earlier test results were obtained with the old
      // ones, so those of all the provider's models are dropped.
      for (const { id } of provider.models) tests.forget(id);
      putProvider(result.value);
    },
    async newModel(provider: ProviderConfigView) {
      if (isOffline()) return;
      const result = await openModel(provider);
      if (result?.action !== 'saved' || !isShown()) return;
      reports.done(`模型「${result.value.name}」已创建`);
      // The new model stands last until the refresh brings the server's order.
      changeModels(provider.id, (models) => [...models, result.value]);
    },
    async editModel(provider: ProviderConfigView, model: ProviderModelConfigView) {
      if (isOffline()) return;
      const result = await openModel(provider, model);
      if (!result || !isShown()) return;
      if (result.action === 'delete') {
        if (!(await remove('模型', own.removeModel(provider.id, model.id)))) return;
        changeModels(provider.id, (models) => models.filter(({ id }) => id !== model.id));
        return;
      }
      reports.done('已保存');
      tests.forget(model.id);
      changeModels(provider.id, (models) =>
        models.map((other) => (other.id === model.id ? result.value : other)),
      );
    },
    async test(provider: ProviderConfigView, model: ProviderModelConfigView) {
      // `isRunning` is asked first, so a second press during a test ends there and does not reach
      // the offline guard.
      if (!tests.isRunning(model.id) && !isOffline()) await tests.run(provider.id, model.id);
    },
  };
}
