/*
 * Holds the form for a provider, new or stored, and closes with a result that its opener acts on.
 * Input goes into a draft through `enter`; trimmed copies of it are checked, compared with the
 * stored provider and sent with `own.save`. Saving closes the sheet with the provider that came
 * back, deleting closes it with just the wish to delete, and closing unchanged gives no result.
 * `DeleteProvider` first asks for consent, naming the agents affected.
 */
import { useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import type { OwnProviders } from '../../../data/models/own_providers';
import { type ProviderConfigView, providerBody } from '../../../protocol/provider_config';
import { isEmptyBody } from '../../../protocol/request_body';
import { MeFormRow } from '../../../widgets/forms/form_row';
import { MeSheetFrame, MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { useFormDraft } from '../../../widgets/forms/use_form_draft';
import type { FormSheetProps } from '../../../widgets/forms/use_form_sheet';
import { useSubmit } from '../../../widgets/forms/use_submit';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { AdvancedRows, SwitchRow } from './form_rows';
import * as ProviderForm from './provider_form';
import { secretField } from './secret_field';
import { type ModelsSheetResult, modelsSheetIds } from './sheet_result';
import { useDeleteQuestion } from './use_delete_question';

/** Connects a provider of models, or changes one. */
export function ProviderSheet({
  page,
  draft,
  onGiveUp,
  own,
  provider,
}: FormSheetProps<ProviderForm.ProviderFormValues, ModelsSheetResult<ProviderConfigView>> & {
  own: Pick<OwnProviders, 'save'>;
  /** The one to change. */
  provider?: ProviderConfigView;
}) {
  const saved = ProviderForm.valuesOf(provider);
  const [entered, enter, maySend] = useFormDraft(draft, saved);
  // Read on the first render only: the advanced rows start open if the draft or the stored
  // provider has the switch on, so a setting in force is not hidden. After that the member's
  // toggle decides.
  const [advanced, setAdvanced] = useState(entered.authHeader || saved.authHeader);
  const name = useRef<HTMLInputElement>(null);
  const baseUrl = useRef<HTMLInputElement>(null);
  const apiKey = useRef<HTMLInputElement>(null);
  const form = useSubmit<ProviderForm.ProviderField>({ name, baseUrl, apiKey });
  // The rows go on showing `entered`, so a space is not taken away while typing. Checks and
  // sending use these copies: a stored name with a blank added at its end counts as unchanged.
  const values = {
    ...entered,
    name: entered.name.trim(),
    baseUrl: entered.baseUrl.trim(),
    apiKey: entered.apiKey.trim(),
  };
  const changes = provider && ProviderForm.patchOf(values, provider);
  // Judged by the request body, because the patch has its four keys even when nothing differs. For
  // a new provider this is false whatever was entered, so `atStake` is set only for edits.
  const isChanged = changes !== undefined && !isEmptyBody(providerBody(changes));

  // Runs from the action button and from the key field's done key, hence the check of `busy`
  // first. Problems are shown before anything is sent or closed.
  const submit = async () => {
    if (form.busy) return;
    const problem = ProviderForm.problemOf(values, provider);
    if (problem) return form.refuse(problem);
    // An edit without changes sends no request and closes without a result, so `editProvider`
    // reports nothing.
    if (provider && !isChanged) {
      onGiveUp();
      return page.pop();
    }
    if (!(await maySend())) return;
    // A new provider has no `changes`, so all its values go out; an edit sends only its patch. On
    // failure the sheet stays open, since only the success callback pops it.
    void form.send(
      () => own.save(changes ?? values, provider),
      (value) => page.pop({ action: 'saved', value }),
      (error) => ({ text: FailText.headed(error, provider ? '厂商没有保存' : '厂商没有创建') }),
    );
  };
  // The key row spreads `secretField` after this, so its own `autoComplete` replaces the 'off' set
  // here. Swapping the two spreads would undo that.
  const rowOf = (field: ProviderForm.ProviderField) => ({
    ...form.rowOf(field, entered, enter),
    autoComplete: 'off',
  });
  // Gives way to the error text as soon as the form has a problem.
  const foot = provider
    ? `当前 ${provider.apiKeyMasked}，填写即覆盖。完整密钥不会回显。`
    : '只在本次提交中传输，保存后仅显示打码后 4 位。';
  return (
    <MeSheetFrame
      page={page}
      title={provider ? '编辑厂商' : '新建厂商'}
      actionLabel={provider ? '保存' : '创建'}
      busy={form.busy}
      onAction={submit}
      atStake={isChanged}
      onGiveUp={onGiveUp}
      testIds={modelsSheetIds}
    >
      <MeSheetGroup
        rows={[
          <MeFormRow
            key="name"
            {...rowOf('name')}
            ref={name}
            label="名称"
            placeholder="如「我的豆包」"
            maxLength={64}
            enterKeyHint="next"
            onDone={() => baseUrl.current?.focus()}
            data-testid="provider-name"
          />,
          <MeFormRow
            key="baseUrl"
            {...rowOf('baseUrl')}
            ref={baseUrl}
            label="Base URL"
            placeholder="http(s)://…"
            inputMode="url"
            mono
            maxLength={255}
            enterKeyHint="next"
            onDone={() => apiKey.current?.focus()}
            data-testid="provider-url"
          />,
          <MeFormRow
            key="apiKey"
            {...rowOf('apiKey')}
            {...secretField}
            ref={apiKey}
            label="API Key"
            placeholder={provider ? '留空＝不修改' : '厂商 API Key'}
            enterKeyHint="done"
            onDone={submit}
            data-testid="provider-key"
          />,
        ]}
        foot={form.problem ? undefined : foot}
        error={form.problem?.text}
      />
      <MeSheetGroup
        rows={[
          <AdvancedRows key="advanced" open={advanced} onToggle={() => setAdvanced(!advanced)}>
            <KelvoGroupDivided>
              <SwitchRow
                label="强制 Bearer 头"
                note="只认 Authorization: Bearer 的网关才需要开；google / mistral 协议不消费此头"
                value={entered.authHeader}
                onChange={(authHeader) => !form.busy && enter({ authHeader })}
                data-testid="provider-bearer"
              />
            </KelvoGroupDivided>
          </AdvancedRows>,
        ]}
      />
      {provider && (
        <DeleteProvider
          provider={provider}
          busy={form.busy}
          onDelete={() => page.pop({ action: 'delete' })}
        />
      )}
    </MeSheetFrame>
  );
}

function DeleteProvider({
  provider: { name, models },
  busy,
  onDelete,
}: {
  provider: ProviderConfigView;
  busy: boolean;
  onDelete: () => void;
}) {
  const question = useDeleteQuestion();
  // Refuses while a save is running, so the sheet is not closed for deletion in the middle of it.
  const ask = async () => {
    if (busy) return;
    // Resolves to false when the member declines, when a count is already running, or when the
    // sheet has gone in the meantime; `onDelete` then is not called.
    const agreed = await question.ask({
      title: `删除厂商「${name}」？`,
      modelNames: models.map((model) => model.name),
      // With 3 models and 2 agents the text names both numbers. With 0 it names the models only,
      // and does not claim that no agent is affected.
      message: (agents) =>
        agents === 0
          ? `其下 ${models.length} 个模型将一并删除，此操作不可撤销。`
          : `其下 ${models.length} 个模型将一并删除。${agents} 个 Agent 正在使用该厂商下的模型，删除后它们将无法回复，需重新选择模型。`,
    });
    if (agreed) onDelete();
  };
  return (
    <MeSheetGroup
      rows={[
        <KelvoGroupRow
          key="delete"
          destructive
          title="删除厂商"
          enabled={!question.waits}
          onClick={() => void ask()}
          data-testid="provider-delete"
        />,
      ]}
    />
  );
}
