/*
 * Holds the state of the sheet that adds or changes a model: the draft, whether the advanced card
 * is open, and the pages lying over the form. Edits from cards, rows and pages all come back
 * through `change`, which drops them while the form is busy. Submitting checks the values, works
 * out a patch for a stored model, and closes without a request if that patch is empty. Otherwise
 * it sends, and success closes the sheet with the saved model. Deleting only closes the sheet with
 * a `delete` result once the question has been agreed to.
 */
import { useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import type { OwnProviders } from '../../../data/models/own_providers';
import {
  type ProviderConfigView,
  type ProviderModelConfigView,
  providerModelBody,
} from '../../../protocol/provider_config';
import { isEmptyBody } from '../../../protocol/request_body';
import { MeSheetFrame, MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { SheetPageStack } from '../../../widgets/forms/sheet_page_stack';
import { useFormDraft } from '../../../widgets/forms/use_form_draft';
import type { FormSheetProps } from '../../../widgets/forms/use_form_sheet';
import { useSubmit } from '../../../widgets/forms/use_submit';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { NavRow } from './form_rows';
import * as ModelForm from './model_form';
import { ModelAdvancedCard, ModelThinkingCard } from './model_form_cards';
import { type FieldProps, ModelNameCard, ModelSizeCard } from './model_form_fields';
import * as ModelOptions from './model_options';
import styles from './model_sheet.module.css';
import { ModelSheetPage, type ModelSheetPageName } from './model_sheet_pages';
import { type ModelsSheetResult, modelsSheetIds } from './sheet_result';
import { useDeleteQuestion } from './use_delete_question';

/** Adds a model to a provider, or changes one. */
export function ModelSheet({
  page,
  draft,
  onGiveUp,
  own,
  provider,
  model,
}: FormSheetProps<ModelForm.ModelFormValues, ModelsSheetResult<ProviderModelConfigView>> & {
  own: Pick<OwnProviders, 'saveModel'>;
  provider: ProviderConfigView;
  /** The one to change. */
  model?: ProviderModelConfigView;
}) {
  const saved = ModelForm.valuesOf(model);
  const [entered, enter, maySend] = useFormDraft(draft, saved);
  // Worked out once, on mounting. Stored and entered values are both looked at, so a draft with
  // advanced settings doesn't start with them hidden; later typing neither opens nor closes the
  // card.
  const [advanced, setAdvanced] = useState(
    () => !!model?.hasModelKey || [saved, entered].some(ModelForm.isAdvanced),
  );
  /** The address is to be corrected, and takes the focus once its fold has opened. */
  const [focusWaits, setFocusWaits] = useState(false);
  const focusAddress = () => {
    // Clearing this makes `onOpened` undefined again; otherwise each later opening of the card
    // would take the focus.
    setFocusWaits(false);
    baseUrl.current?.focus();
  };
  /** The pages that lie over the form. */
  const [path, setPath] = useState<readonly ModelSheetPageName[]>([]);
  const id = useRef<HTMLInputElement>(null);
  const contextWindow = useRef<HTMLInputElement>(null);
  const maxTokens = useRef<HTMLInputElement>(null);
  const baseUrl = useRef<HTMLInputElement>(null);
  const form = useSubmit<ModelForm.ModelField>({ id, contextWindow, maxTokens, baseUrl });
  // Checked, sent and shown in the cards, while the text rows keep `entered`, so trimming doesn't
  // alter text as it is typed.
  const values = ModelForm.trimmed(entered);

  const change = (changes: Partial<ModelForm.ModelFormValues>) => {
    if (!form.busy) enter(changes);
  };
  const open = (name: ModelSheetPageName) => {
    // From the levels page, opening `level-max` gives `['levels', 'level-max']`. The path is taken
    // from the current render, so two presses before the next one add the page once. That matters
    // because the names serve as React keys.
    if (!form.busy) setPath([...path, name]);
  };
  const submit = async () => {
    if (form.busy) return;
    const problem = ModelForm.problemOf(values);
    if (problem) {
      form.refuse(problem);
      // The address is the one field that can sit behind the closed fold. In that case the card is
      // opened first, and the focus waits for `onOpened`.
      if (problem.field !== 'baseUrl' || advanced) return;
      setAdvanced(true);
      return setFocusWaits(true);
    }
    // Undefined for a new model, which therefore skips the check for an empty patch and is sent as
    // a create draft.
    const changes = model && ModelForm.patchDraft(values, model);
    if (changes && isEmptyBody(providerModelBody(changes))) {
      onGiveUp();
      // Pops without a result, unlike a save, since nothing was sent.
      return page.pop();
    }
    // When this is declined the sheet stays open with everything entered.
    if (!(await maySend())) return;
    // A failure returns a text without a field, so `errorOf('id', undefined)` shows it under the
    // first card.
    void form.send(
      () => own.saveModel(provider.id, changes ?? ModelForm.createDraft(values), model?.id),
      (value) => page.pop({ action: 'saved', value }),
      (error) => ({ text: FailText.headed(error, model ? '模型没有保存' : '模型没有创建') }),
    );
  };
  const fieldOf: FieldProps = (field) => ({
    ...form.rowOf(field, entered, change),
    autoComplete: 'off',
  });
  /** What is wrong shows under the card of the field that it is about, and under the first one otherwise. */
  const errorOf = (...fields: readonly (ModelForm.ModelField | undefined)[]) =>
    form.problem && fields.includes(form.problem.field) ? form.problem.text : undefined;

  const root = (
    <MeSheetFrame
      page={page}
      title={model ? '编辑模型' : '新建模型'}
      actionLabel={model ? '保存' : '创建'}
      busy={form.busy}
      onAction={submit}
      atStake={model && ModelForm.isChanged(entered, model)}
      onGiveUp={onGiveUp}
      testIds={modelsSheetIds}
    >
      <p className={styles.provider}>{model ? provider.name : `添加到「${provider.name}」`}</p>
      <ModelNameCard
        refs={{ id }}
        fieldOf={fieldOf}
        error={errorOf('id', undefined)}
        onDone={submit}
      />
      <MeSheetGroup
        rows={[
          <NavRow
            key="api"
            label="API 协议"
            value={ModelOptions.apiLabel(values.api)}
            onClick={() => open('api')}
            data-testid="model-api"
          />,
        ]}
      />
      <ModelThinkingCard values={values} model={model} onChange={change} onOpen={open} />
      <ModelSizeCard
        refs={{ contextWindow, maxTokens }}
        fieldOf={fieldOf}
        error={errorOf('contextWindow', 'maxTokens')}
        onDone={submit}
      />
      <ModelAdvancedCard
        open={advanced}
        onToggle={() => setAdvanced(!advanced)}
        onOpened={focusWaits ? focusAddress : undefined}
        refs={{ baseUrl }}
        fieldOf={fieldOf}
        error={errorOf('baseUrl')}
        onDone={submit}
        values={values}
        model={model}
        providerName={provider.name}
        onChange={change}
      />
      {model && (
        <DeleteModel
          name={model.name}
          busy={form.busy}
          onDelete={() => page.pop({ action: 'delete' })}
        />
      )}
    </MeSheetFrame>
  );
  // Going back from a page also drops those above it: index 1 keeps one name, index 0 leaves the
  // bare form.
  const further = path.map((name, index) => (
    <ModelSheetPage
      key={name}
      name={name}
      values={values}
      model={model}
      onOpen={open}
      onBack={() => setPath((path) => path.slice(0, index))}
      onChange={(changes) => {
        change(changes);
        form.edited();
      }}
    />
  ));
  return <SheetPageStack pages={[root, ...further]} onBack={() => setPath(path.slice(0, -1))} />;
}

function DeleteModel({
  name,
  busy,
  onDelete,
}: {
  name: string;
  busy: boolean;
  onDelete: () => void;
}) {
  const question = useDeleteQuestion();
  const ask = async () => {
    // Keeps the model from being deleted while a save is under way.
    if (busy) return;
    const agreed = await question.ask({
      title: `删除模型「${name}」？`,
      modelNames: [name],
      // A function, because the number of agents comes from the question itself.
      message: (agents) =>
        agents === 0
          ? '此操作不可撤销。'
          : `${agents} 个 Agent 正在使用该模型，删除后它们将无法回复，需重新选择模型。`,
    });
    if (agreed) onDelete();
  };
  return (
    <MeSheetGroup
      rows={[
        <KelvoGroupRow
          key="delete"
          destructive
          title="删除模型"
          enabled={!question.waits}
          onClick={() => void ask()}
          data-testid="model-delete"
        />,
      ]}
    />
  );
}
