/*
 * Renders rows in a browser and checks them mostly by accessible name, so that what colours, icons
 * and numbers show is also said in words. The other tests cover the marking of search hits and the
 * choice between the two decision badges. Each test starts from the same plain row and overrides
 * only the fields it is about.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { KelvoChatRow } from './chat_row';
import type { ChatRowVm } from './chat_row_vm';

const row: ChatRowVm = {
  key: 'c1',
  channelId: 'c1',
  title: 'Alpha alpha',
  avatarKind: 'human',
  accent: 'red',
  glyph: 'A',
  mosaic: [],
  dot: 'on',
  isAgent: false,
  muted: false,
  time: '09:41',
  preview: '好',
  thinking: false,
  busyElsewhere: false,
  badge: 'none',
  badgeText: '',
  pinned: false,
  isSelected: false,
  divider: 'inset',
  pinEnd: false,
  openDecisions: 0,
};

// `exact` matters here: without it a name with surplus marks would still match, since the title
// alone is part of every longer label.
test.each([
  [{}, 'Alpha alpha'],
  [{ pinned: true, badge: 'num', badgeText: '99+' }, 'Alpha alpha，已置顶，99+ 条未读'],
  [{ muted: true, badge: 'dot' }, 'Alpha alpha，免打扰有未读'],
  [{ muted: true, openDecisions: 120 }, 'Alpha alpha，已免打扰，120 件等你定'],
] as const)('an avatar alone says in words what it shows: %j', async (fields, name) => {
  const screen = await render(<KelvoChatRow density="avatar" vm={{ ...row, ...fields }} />);
  await expect.element(screen.getByRole('button', { name, exact: true })).toBeVisible();
});

// These names are put together from the row's contents in document order, so the marks for pinned
// and unread come last. The compact row has neither time nor preview to say.
test.each([
  ['full', 'Alpha alpha 09:41 好 2 件等你定 已置顶，3 条未读'],
  ['compact', 'Alpha alpha 2 件等你定 已置顶，3 条未读'],
] as const)('a %s row says what its numbers and colours mean', async (density, name) => {
  const vm = { ...row, pinned: true, badge: 'num', badgeText: '3', openDecisions: 2 } as const;
  const screen = await render(<KelvoChatRow density={density} vm={vm} />);
  await expect.element(screen.getByRole('button', { name, exact: true })).toBeVisible();
});

test('what was searched for stands out, in either case', async () => {
  const { container } = await render(<KelvoChatRow vm={row} query="ALP" />);
  const marks = [...container.querySelectorAll('mark')].map((mark) => mark.textContent);
  expect(marks).toEqual(['Alp', 'alp']);
  // Characters that mean something in a regular expression must be matched as they stand.
  const odd = await render(<KelvoChatRow vm={{ ...row, title: 'a.b*c' }} query=".b*" />);
  expect(odd.container.querySelector('mark')?.textContent).toBe('.b*');
});

test('next to a full count there is only room for the sign of decisions', async () => {
  const crowded = { ...row, openDecisions: 2, badge: 'num', badgeText: '99+' } as const;
  const screen = await render(<KelvoChatRow density="compact" vm={crowded} />);
  const mark = screen.getByRole('img', { name: '2 件等你定' });
  // The anchors demand that "?" is the whole text; a plain string would be content with a part of
  // it.
  await expect.element(mark).toHaveTextContent(/^\?$/);
  // 99 is the last count that still leaves room for the number.
  await screen.rerender(<KelvoChatRow density="compact" vm={{ ...crowded, badgeText: '99' }} />);
  await expect.element(mark).toHaveTextContent('2');
});
