/*
 * Renders group rows, a section and a list tail in a real browser, because roles, names and
 * measured widths are what is checked. The stylesheet import belongs to the set-up, and the width
 * tests put a row into a box of fixed width so that their limits can be worked out from it.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { KelvoGroupRow } from './group_row';
import { KelvoGroupSection } from './group_section';
import { KelvoListTail } from './list_tail';
import '../theme.css';

test('a row with a switch is one: a tap anywhere turns it, and its state is told', async () => {
  const turned = vi.fn();
  const screen = await render(
    <KelvoGroupSection title="通知">
      <KelvoGroupRow title="免打扰" switchValue onClick={turned} />
      <KelvoGroupRow title="锁定" switchValue={false} enabled={false} onClick={turned} />
    </KelvoGroupSection>,
  );
  // A section counts as a region only once it has a name, so this also proves that the heading is
  // tied to it.
  await expect.element(screen.getByRole('region', { name: '通知' })).toBeVisible();
  const row = screen.getByRole('switch', { name: '免打扰' });
  await expect.element(row).toBeChecked();
  await row.click();
  expect(turned).toHaveBeenCalledOnce();
  await expect.element(screen.getByRole('switch', { name: '锁定' })).toBeDisabled();
});

test('a long value takes its share of the row, and the title keeps the rest', async () => {
  const screen = await render(
    <div style={{ width: 400 }}>
      <KelvoGroupRow title={'名'.repeat(40)} value={'值'.repeat(60)} />
    </div>,
  );
  // Forty characters find both texts, since `getByText` also matches a part: the value is sixty
  // long.
  const width = (text: string) =>
    screen.getByText(text.repeat(40)).element().getBoundingClientRect().width;
  // In a row of 400 pixels the value may take up to 220, and the title must keep more than 120.
  expect(width('值')).toBeLessThanOrEqual(0.55 * 400);
  expect(width('名')).toBeGreaterThan(0.3 * 400);
});

test('a short title takes no more room than it needs', async () => {
  const icon = { kind: 'shield', background: 'gray' } as const;
  const screen = await render(
    <div style={{ width: 230 }}>
      <KelvoGroupRow icon={icon} title="外观" value="跟随系统" chevron />
    </div>,
  );
  const value = screen.getByText('跟随系统').element();
  // Four characters at 17 pixels each need 68, so a narrower value would have been cut or wrapped.
  expect(value.getBoundingClientRect().width).toBeGreaterThanOrEqual(4 * 17);
});

test('the tail of a list offers another try', async () => {
  const retried = vi.fn();
  const screen = await render(<KelvoListTail failed onRetry={retried} />);
  await screen.getByRole('button', { name: '重试' }).click();
  expect(retried).toHaveBeenCalledOnce();
});
