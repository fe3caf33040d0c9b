import { expect, test, vi } from 'vitest';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { Message } from '../../../protocol/message';
import { KeptDrafts } from './kept_drafts';

const storage = new MemoryKeyValueStorage();
const tabValues = new Map<string, string>();
const tab = {
  getItem: (key: string) => tabValues.get(key) ?? null,
  setItem: (key: string, value: string) => void tabValues.set(key, value),
  removeItem: (key: string) => void tabValues.delete(key),
};

/** The app after a start, with this member signed in. */
async function start(memberId: string) {
  const channels = new ChannelRepository(() => memberId);
  const members = { memberOf: () => ({ name: '周宁' }) };
  const drafts = new KeptDrafts({ storage, tab, channels, members, memberId: () => memberId });
  await drafts.loaded;
  return { channels, drafts };
}

const stored = () => new Promise((resolve) => setTimeout(resolve));
const mentions = [{ name: '周宁', id: 'usr_zhou' }];

test('every word is there after the next start, for whoever wrote it and until they sign out', async () => {
  const { drafts } = await start('me');
  for (const text of ['@', '@周宁', '@周宁 在吗']) drafts.keep('a', { text, mentions });
  drafts.keep('b', { text: '写了又删', mentions: [] });
  drafts.keep('b', { text: '', mentions: [] });
  await stored();

  const next = await start('me');
  expect(next.channels.draftOf('a')).toBe('@周宁 在吗');
  expect(next.channels.draftOf('b')).toBe('');
  expect(next.drafts.draftOf('a')?.mentions).toEqual(mentions);
  expect((await start('another')).channels.draftOf('a')).toBe('');

  next.drafts.keep('a', { text: '最后一句', mentions });
  await next.drafts.clearOnLogout();
  await stored();
  expect(storage.values.size).toBe(0);
});

test('what the page had no time to store is there all the same, also that nothing is left', async () => {
  const { drafts } = await start('me');
  drafts.keep('a', { text: '旧', mentions: [] });
  drafts.keep('b', { text: '已发出', mentions: [] });
  await stored();
  // A page that is gone stores nothing any more.
  const write = vi.spyOn(storage, 'write').mockReturnValue(new Promise(() => {}));
  drafts.keep('a', { text: '新', mentions: [] });
  drafts.keep('b', { text: '', mentions: [] });
  drafts.pageGoes();
  write.mockRestore();

  const { channels } = await start('me');
  expect([channels.draftOf('a'), channels.draftOf('b')]).toEqual(['新', '']);
  await stored();
  expect(tabValues.size).toBe(0);
  const again = await start('me');
  expect([again.channels.draftOf('a'), again.channels.draftOf('b')]).toEqual(['新', '']);
});

test('words refused after the member has left the chat are its draft again', async () => {
  const { channels, drafts } = await start('me');
  const refused = Message.of({ channelId: 'left', text: '@周宁 在吗', mentions: ['usr_zhou'] });
  const rejection = { channelId: 'left', code: '', reason: '', refused, watched: false };
  const leave = drafts.noteComposer('left');
  drafts.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('');

  leave();
  drafts.keep('left', { text: '还有', mentions: [] });
  channels.setDraft('left', '还有');
  drafts.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('还有\n@周宁 在吗');
  expect(drafts.draftOf('left')).toEqual({ text: '还有\n@周宁 在吗', mentions });
});
