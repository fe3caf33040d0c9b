import type { ThinkingLevelMap } from './thinking_caps';

/** How much a model may reason before it answers, from least to most. */
export const thinkingLevels = [
  { level: 'off', name: '不思考', description: '不额外思考，响应最快' },
  { level: 'minimal', name: '最简思考', description: '极少量思考' },
  { level: 'low', name: '轻度思考', description: '少量思考' },
  { level: 'medium', name: '中度思考', description: '均衡的思考深度' },
  { level: 'high', name: '深度思考', description: '默认；深入思考，响应更慢' },
  { level: 'xhigh', name: '极深思考', description: '比深度思考更深，响应很慢' },
  {
    level: 'max',
    name: '极限思考',
    description: '思考不设上限，最慢、最费 token；只在你选它时使用',
  },
] as const;

const levels: readonly string[] = thinkingLevels.map(({ level }) => level);

export function isLevel(word: string): boolean {
  return levels.includes(word);
}

/** Offered only by models that name them. */
const onlyIfNamed = new Set(['xhigh', 'max']);

/** The levels that a model offers; one that says nothing about thinking restricts nothing. */
export function supported(
  reasoning: boolean | undefined,
  levelMap: ThinkingLevelMap | undefined,
): readonly string[] {
  if (reasoning === undefined) return levels;
  if (!reasoning) return ['off'];
  return levels.filter((level) => {
    const setting = levelMap?.[level];
    return onlyIfNamed.has(level) ? typeof setting === 'string' : setting !== null;
  });
}

/**
 * The level that runs when the chosen one is not offered: the next higher, else the next lower.
 * "max" takes the place of another only where nothing else is offered.
 */
export function resolveLevel(level: string, supported: readonly string[]): string {
  if (supported.includes(level)) return level;
  const at = levels.indexOf(level);
  const higher = levels.slice(at + 1).filter((other) => other !== 'max');
  const lower = levels.slice(0, Math.max(at, 0)).reverse();
  const nearest = [...higher, ...lower].find((other) => supported.includes(other));
  return nearest ?? supported[0] ?? 'off';
}

export function thinkName(level: string): string {
  return thinkingLevels.find((known) => known.level === level)?.name ?? level;
}

/** Tells that another level runs than the chosen one; nothing when it is offered. */
export function runsAsNote(level: string, supported: readonly string[]): string | undefined {
  const runs = resolveLevel(level, supported);
  return runs === level ? undefined : `该模型不支持，实际按 ${thinkName(runs)} 运行`;
}

export function thinkSwitchedNote(from: string, to: string): string {
  return `所选模型不支持 ${thinkName(from)}，已换成 ${thinkName(to)}`;
}
