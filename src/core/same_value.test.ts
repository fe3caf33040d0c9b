import { expect, test } from 'vitest';
import { sameValue } from './same_value';

const map = (...entries: [string, unknown][]) => new Map(entries);

test.each([
  [{ a: 1, b: [{ c: 'x' }] }, { b: [{ c: 'x' }], a: 1 }, true],
  [{ a: 1, b: undefined }, { a: 1 }, true],
  [{ a: 1 }, { a: 1, b: null }, false],
  [{ a: undefined }, undefined, false],
  [[1, 2], [2, 1], false],
  [[undefined], [], false],
  [[], {}, false],
  [map(['a', { x: 1 }], ['b', 2]), map(['b', 2], ['a', { x: 1 }]), true],
  [map(['a', undefined]), map(['b', undefined]), false],
  [map(['a', 1]), {}, false],
])('%j and %j', (a, b, same) => {
  expect(sameValue(a, b)).toBe(same);
  expect(sameValue(b, a)).toBe(same);
});
