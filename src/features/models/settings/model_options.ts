import type { ThinkingLevelMap } from '../../../protocol/thinking_caps';
import type { SheetPickOption } from '../../../widgets/forms/sheet_pick_page';
import { notSetName } from './model_thinking';

const fullEndpoint = '需完整 Responses 端点';

/** The ways to speak to a model. */
export const apiOptions: readonly SheetPickOption[] = [
  { value: 'openai-completions', label: 'OpenAI 兼容' },
  { value: 'openai-responses', label: 'OpenAI Responses', hint: fullEndpoint },
  { value: 'anthropic-messages', label: 'Anthropic' },
  { value: 'openai-codex-responses', label: 'OpenAI Codex' },
  { value: 'google-generative-ai', label: 'Google' },
  { value: 'google-vertex', label: 'Google Vertex' },
  { value: 'azure-openai-responses', label: 'Azure OpenAI', hint: fullEndpoint },
  { value: 'bedrock-converse-stream', label: 'AWS Bedrock', hint: '当前运行时不支持' },
  { value: 'mistral-conversations', label: 'Mistral' },
];

/** One that is not known here is called by its own word. */
export function apiLabel(api: string): string {
  return apiOptions.find(({ value }) => value === api)?.label ?? api;
}

export const automaticFormat = '默认（自动检测）';

const formats = {
  openai: 'reasoning_effort',
  openrouter: 'reasoning.effort',
  deepseek: 'thinking.type',
  together: 'reasoning.enabled',
  zai: 'thinking.type',
  qwen: 'enable_thinking',
  'qwen-chat-template': 'chat_template_kwargs',
  'chat-template': '自定义 chat_template_kwargs',
  'string-thinking': 'thinking 字符串',
  'ant-ling': 'reasoning.effort（非空时）',
};

/** The fields in which a model may be told how to think; '' finds out by itself. */
export function formatOptions(current: string): readonly SheetPickOption[] {
  return withCurrent(
    [
      { value: '', label: automaticFormat },
      ...Object.entries(formats).map(([value, hint]) => ({ value, label: value, hint })),
    ],
    { value: current, label: current, hint: '历史值' },
  );
}

export const adaptiveOptions = [
  { value: '', label: '默认', hint: '经典格式 · Claude 4.5 及更早' },
  { value: 'adaptive', label: 'adaptive', hint: '新版格式 · Opus 4.6/4.7 等新模型' },
];

export const unavailableLevel = '该档不可用';

/** As an option, a level has a text: these two stand for one that is not set and one that is not offered. */
const notSet = '__none__';
const notOffered = '__null__';

export function levelOption(value: string | null | undefined): string {
  return value === undefined ? notSet : (value ?? notOffered);
}

export function levelOfOption(option: string): string | null | undefined {
  if (option === notSet) return undefined;
  return option === notOffered ? null : option;
}

/** What can be sent to the model for a level. */
export function levelOptions(
  current: string | null | undefined,
  defaults: ThinkingLevelMap | undefined,
  level: string,
): readonly SheetPickOption[] {
  const values = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'];
  return withCurrent(
    [
      { value: notSet, label: notSetName(defaults, level) },
      { value: notOffered, label: unavailableLevel },
      ...values.map((value) => ({ value, label: value })),
    ],
    { value: levelOption(current), label: `(历史值) ${current}` },
  );
}

/** Something that is no longer offered can still be what is stored. */
function withCurrent(options: readonly SheetPickOption[], current: SheetPickOption) {
  const isListed = options.some(({ value }) => value === current.value);
  return isListed ? options : [...options, current];
}
