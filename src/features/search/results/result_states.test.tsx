/*
 * Lays the failure state out in a browser, in a room 114 pixels high, and checks that the lower
 * edge of the retry button does not pass that of the room.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { SearchFailed } from './result_states';

test('a search that failed can be tried again above the keyboard of a phone on its side', async () => {
  const screen = await render(
    <div data-testid="room" style={{ height: 114 }}>
      <SearchFailed onRetry={() => {}} />
    </div>,
  );
  const bottomOf = (element: Element) => element.getBoundingClientRect().bottom;
  const retry = screen.getByRole('button', { name: '重试' }).element();
  expect(bottomOf(retry)).toBeLessThanOrEqual(bottomOf(screen.getByTestId('room').element()));
});
