/*
 * Checks watchEdge with a stubbed IntersectionObserver, whose callback is kept so that the test
 * can deliver the changes itself.
 */
import { expect, test, vi } from 'vitest';
import { watchEdge } from './list_edges';

test('of several changes that are told at once, the last one holds', () => {
  let tell = (_: object[]) => {};
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(onChange: (changes: object[]) => void) {
        tell = onChange;
      }
      observe() {}
    },
  );
  const onChange = vi.fn();
  watchEdge({ scroller: null, edge: {} as HTMLElement, range: 250 }, onChange);
  // Two batches of two changes make two calls, each with its batch's last state.
  tell([{ isIntersecting: false }, { isIntersecting: true }]);
  tell([{ isIntersecting: true }, { isIntersecting: false }]);
  expect(onChange.mock.calls).toEqual([[true], [false]]);
  vi.unstubAllGlobals();
});
