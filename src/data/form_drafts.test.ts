import { expect, test } from 'vitest';
import { FormDrafts } from './form_drafts';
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
  expect(stored.size).toBe(0);
  draft.value = { key: 'sk-1', name: '小新' };
  expect([...stored.values()].join()).not.toContain('sk-1');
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
  draft.value = { name: '小新新' };
  expect((await drafts.of('a')).value).toEqual({});
  expect(stored.size).toBe(0);
});
