import { asBool, asMap, asText, type JsonMap } from '../core/wire_json';

/** The provider's own setting for each thinking level; a level with null is not offered. */
export type ThinkingLevelMap = Readonly<Record<string, string | null>>;

/** Whether a model can think, and at which levels. */
export interface ModelThinkingCaps {
  readonly reasoning: boolean;
  readonly levelMap: ThinkingLevelMap | undefined;
}

/** The entries with a text or null; absent when the value is not a map. */
export function thinkingLevelMapFromJson(value: unknown): ThinkingLevelMap | undefined {
  const map = asMap(value);
  if (!map) return undefined;
  return Object.fromEntries(
    Object.entries(map).filter(
      (entry): entry is [string, string | null] =>
        entry[1] === null || asText(entry[1]) !== undefined,
    ),
  );
}

/** The capabilities that a model's map tells of; absent when it does not say whether it thinks. */
export function thinkingCapsFromJson(model: JsonMap): ModelThinkingCaps | undefined {
  const reasoning = asBool(model.reasoning);
  if (reasoning === undefined) return undefined;
  const levelMap = {
    ...thinkingLevelMapFromJson(model.defaultThinkingLevelMap),
    ...thinkingLevelMapFromJson(model.thinkingLevelMap),
  };
  return { reasoning, levelMap: Object.keys(levelMap).length > 0 ? levelMap : undefined };
}

/** The same for a model of the member's own provider, which may have to think on a budget. */
export function personalThinkingCapsFromJson(model: JsonMap): ModelThinkingCaps | undefined {
  const caps = thinkingCapsFromJson(model);
  const compat = asMap(model.compat);
  if (!caps || !compat) return caps;
  const adaptive = model.adaptiveRequired === true || compat.forceAdaptiveThinking === true;
  return { ...caps, levelMap: gateBudgetThinking(asText(model.api), caps.levelMap, adaptive) };
}

/** Whether a model thinks on a fixed budget of tokens, as older ones of this interface do. */
export function usesBudgetThinking(api: string | undefined, adaptive: boolean): boolean {
  return api?.trim() === 'anthropic-messages' && !adaptive;
}

/** Closes the two highest levels to a model that thinks on a budget. */
function gateBudgetThinking(
  api: string | undefined,
  levelMap: ThinkingLevelMap | undefined,
  adaptive: boolean,
): ThinkingLevelMap | undefined {
  if (!levelMap || !usesBudgetThinking(api, adaptive)) return levelMap;
  return { ...levelMap, xhigh: null, max: null };
}
