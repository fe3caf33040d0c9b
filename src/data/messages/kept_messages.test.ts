import { expect, onTestFinished, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { type Message, MessageMedia } from '../../protocol/message';
import { ClientMsgNewEnvelope } from '../../protocol/server_envelopes';
import { KeptTexts } from '../kept_texts';
import { message, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import { KeptMessages } from './kept_messages';
import { MessageRepository } from './message_repository';
import { SendQueue } from './send_queue';
import { UnsentFiles } from './unsent_files';
import type { ComingSession } from './unsent_messages';

const noTab = { getItem: () => null, setItem: () => {}, removeItem: () => {} };

interface Now {
  /** The session that the chat shows, and another one on its way. */
  scope?: string;
  coming?: ComingSession;
  offline?: boolean;
  /** How uploads end. */
  failure?: KelvoApiError;
}

/** A device on which the app can be open in several tabs. */
function device() {
  const files = new MemoryFileStore();
  const storage = new MemoryKeyValueStorage();
  const claimed = new Set<string>();
  const now: Now = {};
  const open = async (memberId = 'me') => {
    const own = new Set<string>();
    const claim = async (name: string) => {
      const isFree = !claimed.has(name);
      if (isFree) own.add(name);
      claimed.add(name);
      return isFree;
    };
    const server = new StandInCalls();
    const previews = new StandInPreviews();
    const messages = new MessageRepository(previews, server.calls);
    messages.attachSessionHooks({ scopeOf: () => now.scope, absorbForeign: () => {} });
    const texts = new KeptTexts({
      storage,
      tab: noTab,
      tabs: { claim },
      memberId: () => memberId,
      area: 'unsent.',
    });
    const unsentFiles = new UnsentFiles(files);
    const kept = new KeptMessages({
      files: unsentFiles,
      storage,
      texts,
      messages,
      memberId: () => memberId,
    });
    await kept.restore();
    const frames: { clientMsgId: string; text: string }[] = [];
    const uploads: (() => void)[] = [];
    let choose = (_isShown: boolean) => {};
    const choosing = new Promise<boolean>((resolve) => {
      choose = resolve;
    });
    const queue = new SendQueue({
      memberId: () => memberId,
      memberName: () => '我',
      messages,
      sessions: {
        chosenSession: () => now.coming,
        chooseAgain: (_, scope) => (now.scope ? undefined : { scope, shown: choosing }),
      },
      sendFrame: (frame) => !now.offline && frames.push(frame as (typeof frames)[number]) > 0,
      suspectHalfOpen: () => {},
      upload: ({ name }) =>
        new Promise((resolve, reject) => {
          if (now.failure) reject(now.failure);
          uploads.push(() => resolve({ url: `/files/${name}`, name }));
        }),
      warm: () => {},
    });
    const send = (text: string) => {
      queue.send({ channelId: 'c', text });
      return settled();
    };
    const sendPicture = (text: string, file = new Blob(['png'], { type: 'image/png' })) => {
      queue.sendMedia({ channelId: 'c', file, name: 'a.png', msgType: 'image', text });
      return settled();
    };
    const confirm = (clientMsgId: string | undefined, copy: Message) => {
      const envelope = { channelId: 'c', message: copy, clientMsgId };
      messages.applyServerMessage(ClientMsgNewEnvelope.of(envelope));
      return settled();
    };
    const load = async (...page: readonly Message[]) => {
      // What an earlier page left may have asked for it.
      if (server.asked.length === 0) void messages.history.refetchHistory('c');
      while (server.asked.length > 0) await server.next().answer(page);
    };
    const shown = () =>
      messages.messagesOf('c').map(({ id, text }) => [text, messages.sendStateOf(id)]);
    const close = () => {
      for (const name of own) claimed.delete(name);
    };
    return {
      ...{ messages, previews, kept, unsentFiles, queue, frames, uploads },
      ...{ send, sendPicture, confirm, load, shown, close, choose },
    };
  };
  const stored = async () => [...storage.values.keys(), ...(await files.list('unsent_files'))];
  return { open, now, files, storage, stored };
}

const picture = MessageMedia.of({ name: 'a.png', size: 3, mime: 'image/png' });

/** The server's copy of what the member wrote. */
const copyOf = (id: string, text: string, ts = Date.now()) =>
  message(id, ts, { senderId: 'me', text });

test('what did not go out is in its place again after a reload, each by itself', async () => {
  const { open, now, stored } = device();
  const first = await open();
  await first.load(message('before', 1));
  await first.send('好');
  const arrived = copyOf('m1', '好');
  await first.confirm(first.frames[0]?.clientMsgId, arrived);
  now.offline = true;
  await first.send('好');
  await first.send('在路上');
  // Another tab leaves them alone.
  expect((await open()).shown()).toEqual([]);
  first.close();

  const next = await open();
  expect(next.previews.failed.get('c')?.text).toBe('在路上');
  await next.load(message('before', 1), arrived);
  const failed = [
    ['好', 'failed'],
    ['在路上', 'failed'],
  ];
  expect(next.shown()).toEqual([['before', undefined], ['好', undefined], ...failed]);

  now.offline = false;
  for (const { id } of next.messages.messagesOf('c').slice(2)) next.queue.retry('c', id);
  expect(next.previews.failed.get('c')).toBeUndefined();
  for (const [index, { clientMsgId, text }] of next.frames.entries()) {
    await next.confirm(clientMsgId, copyOf(`n${index}`, text));
  }
  expect(next.frames.map(({ text }) => text)).toEqual(['好', '在路上']);
  expect(await stored()).toEqual([]);
});

test('what arrived without an answer does not come back; the same words sent twice are two', async () => {
  const sentAt = 1_700_000_000_000;
  vi.useFakeTimers({ toFake: ['Date'], now: sentAt });
  onTestFinished(() => void vi.useRealTimers());
  const { open, stored } = device();
  const first = await open();
  for (const text of ['到了', '好', '好', '丢了']) await first.send(text);
  // The first of the two is confirmed after the second was written.
  const confirmed = copyOf('m2', '好', sentAt + 1);
  await first.confirm(first.frames[1]?.clientMsgId, confirmed);
  first.close();

  vi.setSystemTime(sentAt + 60_000);
  const next = await open();
  // Nobody is told that they failed before that is known.
  expect(next.previews.failed.get('c')).toBeUndefined();
  await next.load(copyOf('m1', '到了', sentAt), confirmed);
  expect(next.shown()).toEqual([
    ['到了', undefined],
    ['好', undefined],
    ['好', 'failed'],
    ['丢了', 'failed'],
  ]);
  expect(await stored()).toHaveLength(2);
});

test('a picture whose upload the end of the page cut off can be sent again from the next one', async () => {
  const { open, files, stored } = device();
  const first = await open();
  await first.sendPicture('看看');
  first.close();

  const next = await open();
  expect(next.previews.failed.get('c')?.text).toBe('看看');
  await next.load();
  expect(next.shown()).toEqual([['看看', 'failed']]);
  const id = next.messages.messagesOf('c')[0]?.id ?? '';
  expect(next.messages.localFileOf(id)).toMatchObject({ size: 3, type: 'image/png' });
  next.queue.retry('c', id);
  await settled();
  next.uploads[0]?.();
  await settled();
  expect(await files.list('unsent_files')).toEqual([]);
  const [{ clientMsgId, text } = { clientMsgId: '', text: '' }] = next.frames;
  expect([`local-${clientMsgId}`, text]).toEqual([id, '看看']);
  await next.confirm(clientMsgId, copyOf('m1', text));
  expect(await stored()).toEqual([]);
});

test('a picture is not lost when the page ends as soon as it leaves its draft', async () => {
  const { open, files } = device();
  const first = await open();
  const file = new Blob(['png'], { type: 'image/png' });
  first.unsentFiles.keep('draft-1', file);
  await settled();
  const move = vi.spyOn(files, 'move').mockReturnValue(new Promise(() => {}));
  await first.sendPicture('看看', file);
  first.close();
  move.mockRestore();

  const next = await open();
  await next.load();
  const id = next.messages.messagesOf('c')[0]?.id ?? '';
  expect(next.messages.localFileOf(id)?.size).toBe(3);
  expect(await files.list('unsent_files')).toEqual([id]);
});

test.each([false, true])(
  'a picture that arrived is no failed one, its upload noted: %s',
  async (isNoted) => {
    const { open, stored } = device();
    const first = await open();
    await first.sendPicture('看看');
    if (isNoted) first.uploads[0]?.();
    await settled();
    const [echo] = first.messages.messagesOf('c');
    first.close();
    const next = await open();
    const media = { ...picture, url: '/files/a.png' };
    await next.load(message('m1', Date.now(), { ...echo, id: 'm1', media }));
    expect(next.shown()).toEqual([['看看', undefined]]);
    expect(await stored()).toEqual([]);
  },
);

test('of a file that cannot be sent, or was not stored as a whole, the words are left', async () => {
  const { open, now, files } = device();
  const first = await open();
  now.failure = new KelvoApiError({ status: 413, error: 'too large' });
  await first.sendPicture('too large');
  await first.sendPicture('');
  now.failure = KelvoApiError.noReply();
  await first.sendPicture('cut off');
  const cut = first.messages.messagesOf('c').at(-1)?.id;
  await files.delete(`unsent_files/${cut}`);
  first.close();
  const next = await open();
  await next.load();
  expect(next.messages.messagesOf('c').map(({ text, msgType }) => [text, msgType])).toEqual([
    ['too large', 'text'],
    ['cut off', 'text'],
  ]);
  expect(await files.list('unsent_files')).toEqual([]);
});

test('one that waits in a session is in no other after a reload', async () => {
  const { open, now } = device();
  now.scope = 'none';
  now.offline = true;
  const first = await open();
  await first.sendPicture('看看');
  await first.send('在吗');
  first.close();

  now.scope = undefined;
  const next = await open();
  now.scope = 'shop';
  await next.load();
  expect(next.shown()).toEqual([]);
  now.scope = 'none';
  await next.load();
  expect(next.shown().map(([text]) => text)).toEqual(['看看', '在吗']);
});

test('one that was written for a session on its way is sent again there after a reload', async () => {
  const { open, now } = device();
  now.scope = 'none';
  now.coming = { scope: 'shop', shown: new Promise(() => {}) };
  const first = await open();
  await first.send('在吗');
  expect(first.shown()).toEqual([['在吗', 'sending']]);
  first.close();

  now.coming = undefined;
  const next = await open();
  await next.load();
  expect(next.shown()).toEqual([]);
  // The server does not tell which one the chat shows.
  now.scope = undefined;
  await next.load();
  const [echo] = next.messages.messagesOf('c');
  next.messages.own.markSendFailed(echo?.id ?? '');
  next.queue.retry('c', echo?.id ?? '');
  await settled();
  expect([next.frames, next.shown()]).toEqual([[], [['在吗', 'sending']]]);
  now.scope = 'shop';
  next.choose(true);
  await settled();
  expect(next.frames).toMatchObject([{ text: '在吗' }]);
});

test('a file goes once its message is gone, and not while another tab sends it', async () => {
  const { open, files } = device();
  const first = await open();
  await first.sendPicture('on its way');
  await (await files.create('unsent_files/local-gone')).close();
  await open();
  expect(await files.list('unsent_files')).toHaveLength(2);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 660_000 });
  onTestFinished(() => void vi.useRealTimers());
  await open();
  const [echo] = first.messages.messagesOf('c');
  expect(await files.list('unsent_files')).toEqual([echo?.id]);
});

test('nothing is left for the next member', async () => {
  const { open, stored } = device();
  const { sendPicture, send, kept, close, messages } = await open();
  await send('one');
  await sendPicture('two');
  close();
  expect((await open('somebody else')).previews.failed.size).toBe(0);
  messages.clearOnLogout();
  await kept.clearOnLogout();
  await settled();
  expect(await stored()).toEqual([]);
});
