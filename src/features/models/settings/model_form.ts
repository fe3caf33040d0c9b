import type { JsonMap } from '../../../core/wire_json';
import { asText } from '../../../core/wire_json';
import type {
  ProviderModelConfigView,
  ProviderModelDraft,
} from '../../../protocol/provider_config';
import type { ThinkingLevelMap } from '../../../protocol/thinking_caps';
import type { FieldProblem } from '../../../widgets/forms/use_submit';
import * as ModelThinking from './model_thinking';

/** What the form holds; empty texts stand for the defaults. */
export interface ModelFormValues {
  /** The provider's name for the model. */
  readonly id: string;
  readonly name: string;
  readonly api: string;
  readonly reasoning: boolean;
  readonly image: boolean;
  readonly contextWindow: string;
  readonly maxTokens: string;
  readonly thinkingFormat: string;
  readonly adaptive: boolean;
  readonly levels: ThinkingLevelMap;
  /** A new key of the model's own. */
  readonly key: string;
  /** The model's own key goes. */
  readonly clearKey: boolean;
  readonly baseUrl: string;
  readonly developer: boolean;
}

export type ModelField = 'id' | 'contextWindow' | 'maxTokens' | 'baseUrl';

export const standardContext = 131_072;
export const standardOutput = 32_768;

const webAddress = /^https?:\/\//i;

export function isWebAddress(text: string): boolean {
  return webAddress.test(text);
}

/** The form as it opens, for a stored model or a new one. */
export function valuesOf(model?: ProviderModelConfigView): ModelFormValues {
  return {
    id: model?.modelId ?? '',
    name: model && model.name !== model.modelId ? model.name : '',
    api: model?.api ?? 'openai-completions',
    reasoning: model?.reasoning ?? false,
    image: acceptsImages(model),
    contextWindow: model ? `${model.contextWindow}` : '',
    maxTokens: model ? `${model.maxTokens}` : '',
    thinkingFormat: asText(model?.compat.thinkingFormat) ?? '',
    adaptive: model?.compat.forceAdaptiveThinking === true,
    levels: ModelThinking.levelsOf(model),
    key: '',
    clearKey: false,
    baseUrl: model?.baseUrl ?? '',
    developer: model?.compat.supportsDeveloperRole !== false,
  };
}

/** Whether it has something that only some models need. */
export function isAdvanced({ developer, key, clearKey, baseUrl }: ModelFormValues): boolean {
  return !developer || !!key || clearKey || !!baseUrl;
}

/** The values without the white space that the member left around them. */
export function trimmed(values: ModelFormValues): ModelFormValues {
  return {
    ...values,
    id: values.id.trim(),
    name: values.name.trim(),
    contextWindow: values.contextWindow.trim(),
    maxTokens: values.maxTokens.trim(),
    key: values.key.trim(),
    baseUrl: values.baseUrl.trim(),
  };
}

/** The first thing that keeps the form from being sent. */
export function problemOf(values: ModelFormValues): FieldProblem<ModelField> | undefined {
  if (!values.id) return { field: 'id', text: '请填写模型 ID' };
  if (!isCount(values.contextWindow)) {
    return { field: 'contextWindow', text: '上下文窗口必须是正整数' };
  }
  if (!isCount(values.maxTokens)) {
    return { field: 'maxTokens', text: '最大输出 token 必须是正整数' };
  }
  if (values.baseUrl && !isWebAddress(values.baseUrl)) {
    return { field: 'baseUrl', text: '接入端点必须是 http(s):// 绝对地址' };
  }
  return undefined;
}

/** A new model. */
export function createDraft(values: ModelFormValues): ProviderModelDraft {
  const levels = levelMapOf(values, undefined);
  return {
    modelId: values.id,
    name: values.name || undefined,
    api: values.api,
    reasoning: values.reasoning,
    input: inputOf(values),
    contextWindow: countOr(values.contextWindow, standardContext),
    maxTokens: countOr(values.maxTokens, standardOutput),
    compat: compatOf(values, undefined),
    thinkingLevelMap: isEmpty(levels) ? undefined : levels,
    apiKey: values.key,
    baseUrl: values.baseUrl || undefined,
  };
}

/** What the member has changed of a stored model. */
export function patchDraft(
  values: ModelFormValues,
  model: ProviderModelConfigView,
): ProviderModelDraft {
  const changed = <T>(now: T, stored: T) => (now === stored ? undefined : now);
  const levels = levelMapOf(values, model);
  const sameLevels = keyOf(levels) === keyOf(model.thinkingLevelMap ?? {});
  const compat = compatOf(values, model);
  return {
    modelId: changed(values.id, model.modelId),
    name: (values.name || values.id) === model.name ? undefined : values.name,
    api: changed(values.api, model.api),
    reasoning: changed(values.reasoning, model.reasoning),
    input: values.image === acceptsImages(model) ? undefined : inputOf(values),
    contextWindow: changed(countOr(values.contextWindow, standardContext), model.contextWindow),
    maxTokens: changed(countOr(values.maxTokens, standardOutput), model.maxTokens),
    compat: keyOf(managed(compat)) === keyOf(managed(model.compat)) ? undefined : compat,
    thinkingLevelMap: sameLevels ? undefined : isEmpty(levels) ? null : levels,
    apiKey: values.clearKey ? null : values.key,
    baseUrl: changed(values.baseUrl, model.baseUrl ?? ''),
  };
}

/** Whether other changes are to be saved than those that the form makes by itself. */
export function isChanged(values: ModelFormValues, model: ProviderModelConfigView): boolean {
  const changesOf = (values: ModelFormValues) => JSON.stringify(patchDraft(trimmed(values), model));
  return changesOf(values) !== changesOf(valuesOf(model));
}

/** Switches that this form doesn't know stay as they are. */
function compatOf(values: ModelFormValues, model: ProviderModelConfigView | undefined): JsonMap {
  const { thinkingFormat, forceAdaptiveThinking, ...others } = model?.compat ?? {};
  const format = ModelThinking.choosesFormat(values)
    ? values.thinkingFormat
    : asText(thinkingFormat);
  return {
    ...others,
    supportsDeveloperRole: values.developer,
    ...(format && { thinkingFormat: format }),
    ...(ModelThinking.isAdaptive(values, model) && { forceAdaptiveThinking: true }),
  };
}

/** What of the switches is this form's business. */
function managed(compat: JsonMap) {
  return {
    developer: compat.supportsDeveloperRole ?? null,
    format: asText(compat.thinkingFormat) ?? '',
    adaptive: compat.forceAdaptiveThinking === true,
  };
}

/** A model that no longer thinks keeps its levels, for when it does again. */
function levelMapOf(
  values: ModelFormValues,
  model: ProviderModelConfigView | undefined,
): ThinkingLevelMap {
  return values.reasoning ? values.levels : (model?.thinkingLevelMap ?? {});
}

function acceptsImages(model: ProviderModelConfigView | undefined): boolean {
  return model?.input.includes('image') ?? false;
}

function inputOf({ image }: ModelFormValues): readonly string[] {
  return image ? ['text', 'image'] : ['text'];
}

function isCount(text: string): boolean {
  return text === '' || (/^\d+$/.test(text) && Number.isSafeInteger(+text) && +text > 0);
}

function countOr(text: string, standard: number): number {
  return text === '' ? standard : Number(text);
}

function isEmpty(map: object): boolean {
  return Object.keys(map).length === 0;
}

/** Equal for maps with the same entries, in whichever order. */
function keyOf(map: Readonly<Record<string, unknown>>): string {
  return JSON.stringify(Object.entries(map).sort(([a], [b]) => (a < b ? -1 : 1)));
}
