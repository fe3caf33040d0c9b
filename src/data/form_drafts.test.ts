/*
 * These tests follow the draft of a form from one page to the next, where each `open` over the
 * same Map is a new page. They check what is stored, what is dropped because it is saved by now,
 * and which changes count as somebody else's. For the latter a draft carries the values that the
 * member knows of, and these must outlive the page together with it.
 */
import { expect, test } from 'vitest';
import { changeDraft, dropArrived, FormDrafts, newsBelow, noteSent } from './form_drafts';
import { testKeptEdits } from './testing/test_kept_edits';

interface Access {
  readonly name: string;
  readonly key: string;
}

/** The forms of a new page on a device that has `stored`. */
function open(stored: Map<string, string>) {
  return new FormDrafts<Access>(testKeptEdits(stored), 'access', 'key');
}

test('what is entered waits for the next page, but for the secret: that is never stored', async () => {
  const stored = new Map<string, string>();
  const drafts = open(stored);
  const draft = await drafts.of('a');
  draft.value = { key: 'sk-1' };
  // Without the secret the draft is `{}`, which is forgotten and not stored.
  expect(stored.size).toBe(0);
  draft.value = { key: 'sk-1', name: '小新' };
  expect([...stored.values()].join()).not.toContain('sk-1');
  // The same page hands out the draft it holds in memory, so the secret is still there.
  expect((await drafts.of('a')).value).toEqual({ key: 'sk-1', name: '小新' });
  expect((await drafts.of('b')).value).toEqual({});
  expect((await open(stored).of('a')).value).toEqual({ name: '小新' });
});

test('what was sent or given up does not come back through the form that still closes', async () => {
  const stored = new Map<string, string>();
  const drafts = open(stored);
  const draft = await drafts.of('a');
  draft.value = { name: '小新' };
  drafts.forget('a');
  // The form still holds the old notifier and its listener still runs, but the draft is no longer
  // the one registered for 'a', so nothing is stored.
  draft.value = { name: '小新新' };
  expect((await drafts.of('a')).value).toEqual({});
  expect(stored.size).toBe(0);
});

test.each<[now: string, written: string, left: Partial<Access>, news: readonly string[]]>([
  ['旧的', '我写的', { name: '我写的' }, []],
  ['旧的', '旧的 ', { name: '旧的 ' }, []],
  ['我写的', '我写的', {}, []],
  ['我写的', ' 我写的 ', {}, []],
  ['别人写的', '我写的', { name: '我写的' }, ['name']],
])(
  'where %j is saved by the next start, of %j in place of "旧的" there is left %j',
  async (now, written, left, news) => {
    const stored = new Map<string, string>();
    const draft = await open(stored).of('a');
    changeDraft(draft, { name: '我' }, { name: '旧的', key: '' });
    // The key equals what is saved and so drops out of the draft. That leaves the name, with '旧的'
    // as its basis.
    changeDraft(draft, { name: written, key: '' }, { name: '旧的', key: '' });
    const next = await open(stored).of('a');
    const saved = { name: now, key: '' };
    dropArrived(next, saved);
    expect([next.value, newsBelow(next, saved)]).toEqual([left, news]);
  },
);

test("what was sent is nobody else's news, also after more was written and a new start; nor is what was agreed to", async () => {
  const stored = new Map<string, string>();
  const draft = await open(stored).of('a');
  const savedAs = (name: string) => ({ name, key: '' });
  // The space after '一二' is there because known values are compared without the space around them.
  for (const name of ['一', '一二 ']) {
    changeDraft(draft, { name }, savedAs('旧的'));
    noteSent(draft, savedAs('旧的'));
  }
  changeDraft(draft, { name: '一二三', key: 'sk-1' }, savedAs('旧的'));
  noteSent(draft, savedAs('别人写的'));
  const next = await open(stored).of('a');
  // The secret is left out of the known values too, not only out of the draft.
  expect([...stored.values()].join()).not.toContain('sk-1');
  expect(next.value).toEqual({ name: '一二三' });
  const newsIn = (name: string) => newsBelow(next, savedAs(name));
  expect(['旧的', '一', '一二', '别人写的'].flatMap(newsIn)).toEqual([]);
  expect(newsIn('又是别人写的')).toEqual(['name']);
});

test('drafts from before it was kept what they build upon are still read', async () => {
  // A leading '=' marks a text stored without a basis. With no basis to compare, no field counts
  // as news.
  const draft = await open(new Map([['access.a', '={"name":"我写的"}']])).of('a');
  expect([draft.value, newsBelow(draft, { name: '旧的', key: '' })]).toEqual([
    { name: '我写的' },
    [],
  ]);
});
