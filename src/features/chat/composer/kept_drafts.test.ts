import { expect, onTestFinished, test, vi } from 'vitest';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { KeptTexts } from '../../../data/kept_texts';
import { MessageRepository } from '../../../data/messages/message_repository';
import { StandInCalls } from '../../../data/testing/message_stand_ins';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { Message } from '../../../protocol/message';
import { ClientMsgNewEnvelope } from '../../../protocol/server_envelopes';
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
  const texts = new KeptTexts({ storage, tab, memberId: () => memberId });
  const messages = new MessageRepository(channels, new StandInCalls().calls);
  const drafts = new KeptDrafts({ texts, channels, members, memberId: () => memberId });
  drafts.follow(messages);
  await drafts.loaded;
  return { channels, drafts, texts, messages };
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
  const { drafts, texts } = await start('me');
  drafts.keep('a', { text: '旧', mentions: [] });
  drafts.keep('b', { text: '已发出', mentions: [] });
  await stored();
  // A page that is gone stores nothing any more.
  const write = vi.spyOn(storage, 'write').mockReturnValue(new Promise(() => {}));
  drafts.keep('a', { text: '新', mentions: [] });
  drafts.keep('b', { text: '', mentions: [] });
  texts.pageGoes();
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
  const leave = drafts.noteComposer({ channelId: 'left', takeBack: () => {} });
  drafts.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('');

  leave();
  drafts.keep('left', { text: '还有', mentions: [] });
  channels.setDraft('left', '还有');
  drafts.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('还有\n@周宁 在吗');
  expect(drafts.draftOf('left')).toEqual({ text: '还有\n@周宁 在吗', mentions });
});

test('what was sent and never arrived is for the next composer, what did arrive is not', async () => {
  const { drafts, messages } = await start('me');
  const send = (text: string) => {
    const echo = Message.of({ id: `local-${text}`, channelId: 'c', senderId: 'me', text });
    messages.own.appendLocalMessage(echo, { clientMsgId: text });
    drafts.keepSent(echo.id, { channelId: 'c', text, mentions, replyToId: 'q' });
  };
  const copyOf = (text: string, ts = Date.now()) =>
    Message.of({ id: `m-${text}-${ts}`, channelId: 'c', senderId: 'me', text, ts });
  for (const text of ['到了', '到了没人说', '好的', '@周宁 在吗']) send(text);
  const message = copyOf('到了');
  messages.applyServerMessage(
    ClientMsgNewEnvelope.of({ channelId: 'c', message, clientMsgId: '到了' }),
  );
  messages.own.markSendFailed('local-@周宁 在吗');
  await stored();

  const next = await start('me');
  const back: unknown[] = [];
  next.drafts.noteComposer({
    channelId: 'c',
    takeBack: ({ text, mentions }, quoted) => back.push([text, mentions, quoted?.id]),
  });
  expect(back).toEqual([]);
  const quoted = Message.of({ id: 'q', channelId: 'c', ts: 1 });
  // The same words of an hour ago are another message.
  const before = copyOf('好的', Date.now() - 3_600_000);
  next.messages.history.prependHistory('c', [quoted, before, copyOf('到了没人说')]);
  // For now they may be on their way from another tab.
  expect(back).toEqual([]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 12_000 });
  onTestFinished(() => void vi.useRealTimers());
  next.drafts.messagesChanged({ channelId: 'c', type: 'reset' });
  expect(back).toEqual([
    ['好的', mentions, 'q'],
    ['@周宁 在吗', mentions, 'q'],
  ]);
  await stored();
  expect([...storage.values.keys()].filter((key) => key.includes('unsent'))).toEqual([]);
});
