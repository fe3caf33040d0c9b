import * as AgentThinkingLevels from '../../../protocol/agent_thinking_levels';
import type { ProviderModelConfigView } from '../../../protocol/provider_config';
import { type ThinkingLevelMap, usesBudgetThinking } from '../../../protocol/thinking_caps';
import type { ModelFormValues } from './model_form';

/** These are closed to models that think on a fixed budget of tokens. */
const beyondBudget = new Set(['xhigh', 'max']);

export const notSet = '不配置';

/** Whether the word for how the model is told to think is the member's to choose. */
export function choosesFormat({ reasoning, api }: ModelFormValues): boolean {
  return reasoning && api === 'openai-completions';
}

/** Whether the member chooses between adaptive thinking and the older kind. */
export function choosesAdaptive({ reasoning, api }: ModelFormValues): boolean {
  return reasoning && api === 'anthropic-messages';
}

/** The server knows that this model thinks only adaptively: true for as long as the form still means that model. */
export function adaptiveLocked(values: ModelFormValues, model?: ProviderModelConfigView): boolean {
  return (
    model?.adaptiveRequired === true &&
    values.api === 'anthropic-messages' &&
    values.id === model.modelId &&
    values.baseUrl === (model.baseUrl ?? '')
  );
}

/** Where there is no choice, what was stored stays. */
export function isAdaptive(values: ModelFormValues, model?: ProviderModelConfigView): boolean {
  if (adaptiveLocked(values, model)) return true;
  if (choosesAdaptive(values)) return values.adaptive;
  return model?.compat.forceAdaptiveThinking === true;
}

/** Whether the level can't be had without adaptive thinking. */
export function isGated(
  level: string,
  values: ModelFormValues,
  model?: ProviderModelConfigView,
): boolean {
  return beyondBudget.has(level) && usesBudgetThinking(values.api, isAdaptive(values, model));
}

/** The stored levels that say something. */
export function levelsOf(model: ProviderModelConfigView | undefined): ThinkingLevelMap {
  const stored = Object.entries(model?.thinkingLevelMap ?? {});
  return Object.fromEntries(stored.filter(([, value]) => value !== ''));
}

export function levelSummary(levels: ThinkingLevelMap): string {
  const count = AgentThinkingLevels.thinkingLevels.filter(
    ({ level }) => levels[level] !== undefined,
  ).length;
  return count > 0 ? `已配置 ${count} 档` : notSet;
}

/** What a level is called that the member has not set. */
export function notSetName(defaults: ThinkingLevelMap | undefined, level: string): string {
  const standard = defaults?.[level];
  if (standard === undefined) return notSet;
  return standard === null ? `${notSet}（默认不可用）` : `${notSet}（默认 ${standard}）`;
}

/** Explains the page of levels. */
export function levelsFoot(values: ModelFormValues, model?: ProviderModelConfigView): string {
  const adaptive = isAdaptive(values, model);
  const standard = adaptive
    ? '不配置的档用内置默认（adaptive 模型无预设时 off 不可用、xhigh 与 max 原样发）'
    : '不配置的档用内置默认';
  const text = `选填：逐档覆盖发给模型的值。${standard}；设为「该档不可用」的档不会出现在 Agent 的思考等级里`;
  return isGated('max', values, model) ? `${text}。xhigh / max 需开启 adaptive` : text;
}
