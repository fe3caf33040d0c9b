import { expect, onTestFinished, test, vi } from 'vitest';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { MessageRepository } from '../../../data/messages/message_repository';
import { StandInCalls } from '../../../data/testing/message_stand_ins';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { Message } from '../../../protocol/message';
import {
  ClientMsgNewEnvelope,
  ClientMsgRejectedEnvelope,
} from '../../../protocol/server_envelopes';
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
  if (!beside) claimed.clear();
  const own: string[] = [];
  const claim = async (name: string) => {
    if (claimed.has(name)) return false;
    claimed.add(name);
    own.push(name);
    return true;
  };
  const channels = new ChannelRepository(() => memberId);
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
    for (const name of own) claimed.delete(name);
  };
  return { ...page, channels, messages, close };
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

test('each tab has its own draft; those of closed tabs come back one after the other', async () => {
  const one = await start('me');
  one.drafts.keep('a', { text: '写了很久的一段话', mentions });
  await stored();
  const two = await start('me', { beside: true });
  expect(two.channels.draftOf('a')).toBe('');
  two.drafts.keep('a', { text: '好', mentions: [] });
  await stored();
  one.close();
  const reloaded = await start('me', { beside: true });
  expect(reloaded.channels.draftOf('a')).toBe('写了很久的一段话');

  const seen: string[] = [];
  for (let i = 0; i < 3; i++) {
    const { channels, drafts } = await start('me');
    seen.push(channels.draftOf('a'));
    drafts.keep('a', { text: '', mentions: [] });
    await stored();
  }
  expect(new Set(seen)).toEqual(new Set(['写了很久的一段话', '好', '']));
});

test('words refused after the member has left the chat are its draft again', async () => {
  const { channels, drafts, unsent } = await start('me');
  const refused = Message.of({ channelId: 'left', text: '@周宁 在吗', mentions: ['usr_zhou'] });
  const rejection = { channelId: 'left', code: '', reason: '', refused, watched: false };
  const leave = unsent.noteComposer({ channelId: 'left', takeBack: () => {} });
  unsent.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('');

  leave();
  drafts.keep('left', { text: '还有', mentions: [] });
  channels.setDraft('left', '还有');
  unsent.takeBack(rejection);
  expect(channels.draftOf('left')).toBe('还有\n@周宁 在吗');
  expect(drafts.draftOf('left')).toEqual({ text: '还有\n@周宁 在吗', mentions });
});

test('what was sent and never arrived is for the next composer, what did arrive is not', async () => {
  const { unsent, messages } = await start('me');
  const send = (text: string) => {
    const echo = Message.of({ id: `local-${text}`, channelId: 'c', senderId: 'me', text });
    messages.own.appendLocalMessage(echo, { clientMsgId: text });
    unsent.keepSent(echo.id, { channelId: 'c', text, mentions, replyToId: 'q' });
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
  next.unsent.noteComposer({
    channelId: 'c',
    takeBack: ({ text, mentions }, quoted) => back.push([text, mentions, quoted?.id]),
  });
  expect(back).toEqual([]);
  const quoted = Message.of({ id: 'q', channelId: 'c', ts: 1 });
  // The same words of an hour ago are another message.
  const before = copyOf('好的', Date.now() - 3_600_000);
  next.messages.history.prependHistory('c', [quoted, before, copyOf('到了没人说')]);
  // For now they may be on their way.
  expect(back).toEqual([]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 12_000 });
  onTestFinished(() => void vi.useRealTimers());
  next.unsent.messagesChanged({ channelId: 'c', type: 'reset' });
  expect(back).toEqual([
    ['好的', mentions, 'q'],
    ['@周宁 在吗', mentions, 'q'],
  ]);
  await stored();
  expect([...storage.values.keys()].filter((key) => key.includes('unsent'))).toEqual([]);
});

test('what was written in one session is neither looked for nor given back in another', async () => {
  let scope = 'none';
  const open = async () => {
    const page = await start('me');
    page.messages.attachSessionHooks({ scopeOf: () => scope, absorbForeign: () => {} });
    const show = (id: string) => {
      const echo = Message.of({ id, channelId: 'c', senderId: 'me', text: id });
      page.messages.own.appendLocalMessage(echo, { clientMsgId: id.replace('local-', '') });
    };
    return { ...page, show };
  };
  const { unsent, show } = await open();
  for (const text of ['local-arrived', 'local-lost', 'local-pictured']) {
    show(text);
    unsent.keepSent(text, { channelId: 'c', text, mentions: [], replyToId: undefined });
  }
  await stored();

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 12_000 });
  onTestFinished(() => void vi.useRealTimers());
  const next = await open();
  next.show('local-pictured');
  const back: string[] = [];
  next.unsent.noteComposer({ channelId: 'c', takeBack: ({ text }) => back.push(text) });
  const load = (text: string, projectKey?: string) => {
    scope = projectKey ?? 'none';
    const message = { id: text, channelId: 'c', senderId: 'me', text, ts: Date.now(), projectKey };
    next.messages.history.prependHistory('c', [Message.of(message)]);
  };
  load('something else', 'shop');
  expect(back).toEqual([]);
  load('local-arrived');
  expect(back).toEqual(['local-lost']);
  // The composer hears of a refusal by itself.
  next.messages.applyRejected(
    ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId: 'pictured' }),
  );
  expect(back).toEqual(['local-lost']);
  await stored();
  expect([...storage.values.keys()].filter((key) => key.includes('unsent'))).toEqual([]);
});
