/*
 * Checks which thinking levels a model offers, which of them a chosen level runs as, and the notes
 * that tell the member of a change.
 */
import { expect, test } from 'vitest';
import * as AgentThinkingLevels from './agent_thinking_levels';

const upToHigh = ['off', 'minimal', 'low', 'medium', 'high'];

// With reasoning unknown, the map is ignored and everything is offered. With reasoning, `xhigh`
// and `max` need an entry in the map, and null removes a level.
test.each([
  [undefined, { low: null }, [...upToHigh, 'xhigh', 'max']],
  [false, { max: 'm' }, ['off']],
  [true, undefined, upToHigh],
  [true, { max: 'm' }, [...upToHigh, 'max']],
  [true, { low: null, xhigh: null }, ['off', 'minimal', 'medium', 'high']],
])('a model with reasoning %s and the levels %j', (reasoning, levelMap, offered) => {
  expect(AgentThinkingLevels.supported(reasoning, levelMap)).toEqual(offered);
});

// The nearest lower level wins, but `off` only when nothing higher is offered: `high` becomes
// `xhigh` in the third row.
test.each([
  ['high', ['off', 'medium'], 'medium'],
  ['xhigh', [...upToHigh, 'max'], 'high'],
  ['high', ['off', 'xhigh'], 'xhigh'],
  ['max', [...upToHigh, 'xhigh'], 'xhigh'],
  ['ultra', ['low', 'high'], 'low'],
  ['high', [], 'off'],
  ['high', ['max'], 'max'],
  ['low', upToHigh, 'low'],
])('%s where %j are offered runs as %s', (level, offered, runs) => {
  expect(AgentThinkingLevels.resolveLevel(level, offered)).toBe(runs);
});

test('the notes name the levels', () => {
  expect(AgentThinkingLevels.runsAsNote('high', ['off'])).toBe('该模型不支持，实际按 不思考 运行');
  expect(AgentThinkingLevels.runsAsNote('off', ['off'])).toBeUndefined();
  expect(AgentThinkingLevels.thinkSwitchedNote('high', 'ultra')).toBe(
    '所选模型不支持 深度思考，已换成 ultra',
  );
});
