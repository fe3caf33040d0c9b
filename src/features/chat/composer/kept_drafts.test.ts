/*
 * Checks what becomes of unsent words over restarts, several tabs, a sign-out and a refusal by the
 * server. `start` plays one start of the app and waits until the stored drafts are in the channel
 * repository, where most checks look for them. Storage, tab values and claims live outside it, so
 * a later start finds what an earlier one left, and so does a later test.
 */
import { expect, test, vi } from 'vitest';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { MessageRepository } from '../../../data/messages/message_repository';
import { StandInCalls } from '../../../data/testing/message_stand_ins';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { Message, MessageMedia } from '../../../protocol/message';
import { ClientMsgRejectedEnvelope } from '../../../protocol/server_envelopes';
import { startDrafts } from '../testing/test_drafts';

const storage = new MemoryKeyValueStorage();
const tabValues = new Map<string, string>();
const tab = {
  getItem: (key: string) => tabValues.get(key) ?? null,
  setItem: (key: string, value: string) => void tabValues.set(key, value),
  removeItem: (key: string) => void tabValues.delete(key),
};

/** What the open tabs have claimed. */
const claimed = new Set<string>();

/** The app after a start, with this member signed in; what was there before is closed, or open in other tabs. */
async function start(memberId: string, { beside = false } = {}) {
  // Forgetting the claims stands for closing all tabs, after which their names can be claimed
  // again. With `beside` the claims remain, and the new page can't have a name that another tab
  // holds.
  if (!beside) claimed.clear();
  const own: string[] = [];
  const claim = async (name: string) => {
    if (claimed.has(name)) return false;
    claimed.add(name);
    own.push(name);
    return true;
  };
  const channels = new ChannelRepository(() => memberId);
  // Gives the same name for any id, which is enough to turn a refused message's mention ids back
  // into named mentions.
  const members = { memberOf: () => ({ name: '周宁' }) };
  const messages = new MessageRepository(channels, new StandInCalls().calls);
  const page = startDrafts({
    storage,
    tab,
    tabs: { claim },
    memberId: () => memberId,
    messages,
    channels,
    members,
  });
  await page.drafts.loaded;
  const close = () => {
    // Releases only the names this page claimed; other tabs keep theirs.
    for (const name of own) claimed.delete(name);
  };
  return { ...page, channels, messages, close };
}

/**
 * A timer fires after the promise steps already waiting, which gives the writes time to get
 * through.
 */
const stored = () => new Promise((resolve) => setTimeout(resolve));
const mentions = [{ name: '周宁', id: 'usr_zhou' }];

test('every word is there after the next start, for whoever wrote it and until they sign out', async () => {
  const { drafts } = await start('me');
  // Three versions follow each other without a pause, and the last one has to win.
  for (const text of ['@', '@周宁', '@周宁 在吗']) drafts.keep('a', { text, mentions });
  drafts.keep('b', { text: '写了又删', mentions: [] });
  drafts.keep('b', { text: '', mentions: [] });
  await stored();

  const next = await start('me');
  expect(next.channels.draftOf('a')).toBe('@周宁 在吗');
  expect(next.channels.draftOf('b')).toBe('');
  expect(next.drafts.draftOf('a')?.mentions).toEqual(mentions);
  expect((await start('another')).channels.draftOf('a')).toBe('');

  // Kept right before the sign-out, so that a write still under way would show up as something
  // left in storage.
  next.drafts.keep('a', { text: '最后一句', mentions });
  await next.drafts.clearOnLogout();
  await stored();
  expect(storage.values.size).toBe(0);
});

test('what the page had no time to store is there all the same, also that nothing is left', async () => {
  const { drafts, texts } = await start('me');
  drafts.keep('a', { text: '旧', mentions: [] });
  drafts.keep('b', { text: '已发出', mentions: [] });
  await stored();
  // A page that is gone stores nothing any more.
  const write = vi.spyOn(storage, 'write').mockReturnValue(new Promise(() => {}));
  drafts.keep('a', { text: '新', mentions: [] });
  drafts.keep('b', { text: '', mentions: [] });
  // Writes to storage hang at this point, so the last words have to take the way through the tab's
  // values. That goes for the empty text too: without it, the next start would bring back '已发出'
  // from storage.
  texts.pageGoes();
  write.mockRestore();

  const { channels } = await start('me');
  expect([channels.draftOf('a'), channels.draftOf('b')]).toEqual(['新', '']);
  await stored();
  // The tab's values are used up by the first start, so the start after it has to find the same
  // drafts in storage.
  expect(tabValues.size).toBe(0);
  const again = await start('me');
  expect([again.channels.draftOf('a'), again.channels.draftOf('b')]).toEqual(['新', '']);
});

test('each tab has its own draft; those of closed tabs come back one after the other', async () => {
  const one = await start('me');
  one.drafts.keep('a', { text: '写了很久的一段话', mentions });
  await stored();
  const two = await start('me', { beside: true });
  // The first tab still holds its claim, so its draft isn't offered here.
  expect(two.channels.draftOf('a')).toBe('');
  two.drafts.keep('a', { text: '好', mentions: [] });
  await stored();
  one.close();
  // Only the first tab has closed. Its long text is free again, while '好' still belongs to the
  // second.
  const reloaded = await start('me', { beside: true });
  expect(reloaded.channels.draftOf('a')).toBe('写了很久的一段话');

  const seen: string[] = [];
  // Each round takes up one draft and empties it, which lets the next one come forward: two texts,
  // then nothing. The sets compare them without regard to order.
  for (let i = 0; i < 3; i++) {
    const { channels, drafts } = await start('me');
    seen.push(channels.draftOf('a'));
    drafts.keep('a', { text: '', mentions: [] });
    await stored();
  }
  expect(new Set(seen)).toEqual(new Set(['写了很久的一段话', '好', '']));
});

test('what is refused after the member has left the chat is its draft again, or waits there with its file', async () => {
  const { channels, drafts, refused, messages } = await start('me');
  const refuse = (media?: MessageMedia) => {
    const words = { text: '@周宁 在吗', mentions: ['usr_zhou'] };
    const echo = { id: 'local-1', channelId: 'left', media, ...words };
    messages.own.appendLocalMessage(Message.of(echo), { clientMsgId: '1' });
    messages.applyRejected(ClientMsgRejectedEnvelope.of({ channelId: 'left', clientMsgId: '1' }));
  };
  const takenBack: string[] = [];
  const leave = refused.noteComposer({
    channelId: 'left',
    // `push` returns the new length, at least 1, so this always answers that the words were taken.
    takeBack: ({ text }) => takenBack.push(text) > 0,
  });
  refuse();
  // An open composer took the words, so the draft stays empty.
  expect([channels.draftOf('left'), takenBack]).toEqual(['', ['@周宁 在吗']]);

  leave();
  drafts.keep('left', { text: '还有', mentions: [] });
  // `keep` doesn't touch the channel repository, so both are set, as a composer does when it
  // saves.
  channels.setDraft('left', '还有');
  refuse();
  expect(channels.draftOf('left')).toBe('还有\n@周宁 在吗');
  // The refused message carries only the id 'usr_zhou'; the name beside it is looked up from the
  // members.
  expect(drafts.draftOf('left')).toEqual({ text: '还有\n@周宁 在吗', mentions });

  // A draft holds words and mentions but no file, so a message with media stays in the chat as
  // failed and the draft is left as it was.
  refuse(MessageMedia.of({ url: '/uploads/voice.m4a' }));
  expect(messages.sendStateOf('local-1')).toBe('failed');
  expect(channels.draftOf('left')).toBe('还有\n@周宁 在吗');
});
