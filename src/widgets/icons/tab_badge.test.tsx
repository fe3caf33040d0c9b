/*
 * Drives the badge through a notifier and a faked `document.hidden`, and checks which counts reach
 * the page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import { KelvoTabBadge } from './tab_badge';

afterEach(() => vi.restoreAllMocks());

test('shows up to 99, stands still while the app cannot be seen, and catches up on return', async () => {
  const count = new ValueNotifier(99);
  const screen = await render(<KelvoTabBadge changes={count} count={() => count.value} />);
  await expect.element(screen.getByText('99', { exact: true })).toBeVisible();
  count.value = 100;
  await expect.element(screen.getByText('99+')).toBeVisible();

  // The event carries no state and only makes the badge read `document.hidden` again, so the
  // getter is faked first.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  count.value = 5;
  count.value = 7;
  // Nothing should change, so there is nothing to poll for; a wrong update gets time to show.
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.element(screen.getByText('99+')).toBeInTheDocument();
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(screen.getByText('7')).toBeVisible();
});
