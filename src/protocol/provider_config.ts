import {
  flag,
  integer,
  listedOnlyIf,
  listOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asMap, asStringList, asText, type JsonMap } from '../core/wire_json';
import { withoutAbsent } from './request_body';
import { type ThinkingLevelMap, thinkingLevelMapFromJson } from './thinking_caps';

const api = () => text('openai-completions');

/** One model behind one of the member's own providers. */
export const ProviderModelConfigView = listedOnlyIf(
  record({
    id: text(),
    /** The provider's name for the model. */
    modelId: text(),
    name: reads((name, model) => asText(name) ?? asText(model.modelId) ?? ''),
    api: api(),
    reasoning: flag(),
    /** "text", and "image" for a model that accepts images. */
    input: reads<readonly string[]>((value) => asStringList(value) ?? ['text']),
    contextWindow: integer(131_072),
    maxTokens: integer(32_768),
    /** Switches of compatibility, such as "forceAdaptiveThinking". */
    compat: reads((value) => asMap(value) ?? {}),
    thinkingLevelMap: reads(thinkingLevelMapFromJson),
    defaultThinkingLevelMap: reads(thinkingLevelMapFromJson),
    adaptiveRequired: flag(),
    /** The model has a key of its own. */
    hasModelKey: flag(),
    apiKeyMasked: optionalText(),
    /** The model's own address. */
    baseUrl: optionalText(),
  }),
  (model) => model.id !== '',
);
export type ProviderModelConfigView = RecordOf<typeof ProviderModelConfigView>;

/** One of the member's own providers, as it is set up. */
export const ProviderConfigView = listedOnlyIf(
  record({
    id: text(),
    name: text(),
    baseUrl: text(),
    /** The word for the provider's interface. */
    api: api(),
    /** The key goes in an authorization header. */
    authHeader: flag(),
    /** The stored key with most of it hidden. */
    apiKeyMasked: text(),
    models: listOf(ProviderModelConfigView),
    createdAt: integer(),
    updatedAt: integer(),
  }),
  (provider) => provider.id !== '',
);
export type ProviderConfigView = RecordOf<typeof ProviderConfigView>;

/** A new provider, or the changes of one: what is not given stays as it is. */
export interface ProviderDraft {
  readonly name?: string;
  readonly baseUrl?: string;
  /** An empty one is not sent. */
  readonly apiKey?: string;
  readonly authHeader?: boolean;
}

export function providerBody(draft: ProviderDraft): JsonMap {
  return withoutAbsent({ ...draft, apiKey: draft.apiKey || undefined });
}

/** A new model, or the changes of one: what is not given stays as it is. */
export interface ProviderModelDraft {
  readonly modelId?: string;
  readonly name?: string;
  readonly api?: string;
  readonly reasoning?: boolean;
  readonly input?: readonly string[];
  readonly contextWindow?: number;
  readonly maxTokens?: number;
  readonly compat?: JsonMap;
  /** Null goes back to the model's default levels. */
  readonly thinkingLevelMap?: ThinkingLevelMap | null;
  /** An empty one is not sent; null removes the model's own key. */
  readonly apiKey?: string | null;
  /** An empty one goes back to the provider's address. */
  readonly baseUrl?: string;
}

export function providerModelBody({ apiKey, ...draft }: ProviderModelDraft): JsonMap {
  return withoutAbsent({
    ...draft,
    ...(apiKey === null ? { clearApiKey: true } : { apiKey: apiKey || undefined }),
  });
}

/** The outcome of a connection test. */
export const ModelTestResult = record({
  ok: flag(),
  latencyMs: integer(),
  error: optionalText(),
  /** The device that ran the test. */
  probeDeviceName: optionalText(),
});
export type ModelTestResult = RecordOf<typeof ModelTestResult>;

export const DeleteAffectResult = record({
  /** How many agents used what was deleted. */
  affectedAgents: integer(),
});
export type DeleteAffectResult = RecordOf<typeof DeleteAffectResult>;
