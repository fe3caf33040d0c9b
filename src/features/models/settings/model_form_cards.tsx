/*
 * Draws two cards of the model form: one for thinking and image input, one that folds away the
 * model's own key, endpoint and developer-role switch. Neither card keeps state. Both draw from
 * `values` and hand changes back as partial updates through `onChange`, while the thinking card
 * asks for a further page through `onOpen`. The stored `model` is read beside the form's values
 * because some rows depend on what is already saved, such as whether a key exists. Text rows get
 * their value and handler from `fieldOf` instead.
 */
import { FoldReveal } from '../../../motion/fold';
import type { ProviderModelConfigView } from '../../../protocol/provider_config';
import { MeInlinePill } from '../../../widgets/controls/inline_pill';
import { MeFormRow } from '../../../widgets/forms/form_row';
import { MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { AdvancedRows, FoldingRow, NavRow, SwitchRow } from './form_rows';
import type { ModelFormValues } from './model_form';
import type { FieldCardProps } from './model_form_fields';
import { automaticFormat } from './model_options';
import styles from './model_sheet.module.css';
import type { ModelSheetPageName } from './model_sheet_pages';
import * as ModelThinking from './model_thinking';
import { secretField } from './secret_field';

interface ValuesProps {
  /**
   * The sheet passes what `ModelForm.trimmed` returned here; the text rows show the raw entry
   * through `fieldOf`.
   */
  values: ModelFormValues;
  /** The stored one. */
  model: ProviderModelConfigView | undefined;
  /**
   * Takes only the fields that change. The sheet drops the call while its form is busy.
   */
  onChange: (changes: Partial<ModelFormValues>) => void;
}

/** Whether and how the model thinks, and whether it sees. */
export function ModelThinkingCard({
  values,
  model,
  onChange,
  onOpen,
}: ValuesProps & { onOpen: (page: ModelSheetPageName) => void }) {
  // Holds only while API, ID and endpoint still equal those of a stored model that requires
  // adaptive. Editing the ID from `a` to `b` frees the row at once, and `values.adaptive` then
  // decides what it shows.
  const locked = ModelThinking.adaptiveLocked(values, model);
  // Also guards the foot below, because `adaptiveLocked` doesn't look at `reasoning` and can be
  // true while the row is folded away.
  const choosesAdaptive = ModelThinking.choosesAdaptive(values);
  // Compared with `notSet` below to mute the row. A level set to null counts as configured, so one
  // text and one null read as 2.
  const levels = ModelThinking.levelSummary(values.levels);
  return (
    <MeSheetGroup
      rows={[
        <div key="thinking">
          <SwitchRow
            label="思考模型"
            note="doubao-seed 等思考模型必须开，否则正文透不出来"
            value={values.reasoning}
            onChange={(reasoning) => onChange({ reasoning })}
            data-testid="model-reasoning"
          />
          <FoldingRow shown={ModelThinking.choosesFormat(values)}>
            <NavRow
              label="思考格式"
              value={values.thinkingFormat || automaticFormat}
              onClick={() => onOpen('format')}
              data-testid="model-tf"
            />
          </FoldingRow>
          <FoldingRow shown={choosesAdaptive}>
            <NavRow
              label="思考字段格式"
              value={values.adaptive || locked ? 'adaptive' : '默认'}
              enabled={!locked}
              onClick={() => onOpen('adaptive')}
              data-testid="model-atf"
            />
          </FoldingRow>
          <FoldingRow shown={values.reasoning}>
            <NavRow
              label="等级映射"
              value={levels}
              valueMuted={levels === ModelThinking.notSet}
              onClick={() => onOpen('levels')}
              data-testid="model-levels"
            />
          </FoldingRow>
        </div>,
        <SwitchRow
          key="image"
          label="支持图片输入"
          note="视觉模型必开"
          value={values.image}
          onChange={(image) => onChange({ image })}
          data-testid="model-image"
        />,
      ]}
      foot={
        choosesAdaptive && locked ? '该模型只支持 adaptive，系统会自动按 adaptive 发送' : undefined
      }
    />
  );
}

/** What only some models need: a key and an address of their own. */
export function ModelAdvancedCard({
  open,
  onToggle,
  onOpened,
  providerName,
  refs,
  fieldOf,
  error,
  onDone,
  ...form
}: FieldCardProps<'baseUrl'> &
  ValuesProps & {
    /**
     * Held by the sheet, which must open the card itself when the endpoint is refused.
     */
    open: boolean;
    onToggle: () => void;
    /**
     * Undefined unless the endpoint is waiting for the focus, so opening the fold by hand moves no
     * focus.
     */
    onOpened: (() => void) | undefined;
    providerName: string;
  }) {
  const { values, model, onChange } = form;
  const foot = `独立密钥与接入端点只对这个模型生效，覆盖「${providerName}」的设置。`;
  // While `clearKey` is set the key field is folded away, but the row below it stays, since the
  // undo button sits there. A new model has no stored key and so never shows that row.
  return (
    <MeSheetGroup
      rows={[
        <AdvancedRows key="advanced" open={open} onToggle={onToggle} onOpened={onOpened}>
          <FoldReveal open={!values.clearKey} dropWhenClosed>
            <KelvoGroupDivided>
              <MeFormRow
                {...fieldOf('key')}
                {...secretField}
                label="API Key"
                placeholder={model?.hasModelKey ? '留空＝不修改' : '缺省＝继承厂商密钥'}
                enterKeyHint="done"
                onDone={onDone}
                data-testid="model-key"
              />
            </KelvoGroupDivided>
          </FoldReveal>
          {model && (model.hasModelKey || values.clearKey) && (
            <KelvoGroupDivided>
              <OwnKeyRow {...form} model={model} providerName={providerName} />
            </KelvoGroupDivided>
          )}
          <KelvoGroupDivided>
            <MeFormRow
              {...fieldOf('baseUrl')}
              ref={refs.baseUrl}
              label="接入端点"
              placeholder="缺省＝继承厂商接入地址"
              inputMode="url"
              mono
              maxLength={255}
              enterKeyHint="done"
              onDone={onDone}
              data-testid="model-base"
            />
          </KelvoGroupDivided>
          <KelvoGroupDivided>
            <SwitchRow
              label="支持 developer 角色"
              note="报 developer 相关 400 时关掉"
              value={values.developer}
              onChange={(developer) => onChange({ developer })}
              data-testid="model-dev"
            />
          </KelvoGroupDivided>
        </AdvancedRows>,
      ]}
      foot={error ? undefined : foot}
      error={error}
    />
  );
}

/** The key that the model has, and the way to do without it. */
function OwnKeyRow({
  values: { clearKey },
  model,
  providerName,
  onChange,
}: ValuesProps & { model: ProviderModelConfigView; providerName: string }) {
  // The button empties `key` in both directions. Clearing drops a half-typed replacement, so the
  // form doesn't hold a new key and the wish to remove the old one together; undoing starts from
  // an empty field, which means no change. Nothing is removed until the form is saved.
  return (
    <div className={styles.ownKey} data-testid="model-own-key">
      <span className={styles.ownKeyText}>
        {clearKey ? (
          `保存后回退继承「${providerName}」的 API Key`
        ) : (
          <>
            已有独立密钥 <span className={styles.mono}>{model.apiKeyMasked ?? '****'}</span>
          </>
        )}
      </span>
      <MeInlinePill
        label={clearKey ? '撤销' : '清除'}
        onClick={() => onChange({ clearKey: !clearKey, key: '' })}
        data-testid="model-key-clear"
      />
    </div>
  );
}
