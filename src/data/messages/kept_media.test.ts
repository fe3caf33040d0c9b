import { expect, test } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { ClientMsgNewEnvelope } from '../../protocol/server_envelopes';
import { message, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import { KeptMedia } from './kept_media';
import { MessageRepository } from './message_repository';
import { SendQueue } from './send_queue';

/** A device on which the app can be open in several tabs. */
function device() {
  const files = new MemoryFileStore();
  const claimed = new Set<string>();
  /** What the chat shows, and how uploads end. */
  const now: { scope?: string; failure?: KelvoApiError } = {};
  const open = async (memberId = 'me') => {
    const own = new Set<string>();
    const tabs = {
      claim: async (name: string) => {
        const isFree = !claimed.has(name);
        if (isFree) own.add(name);
        claimed.add(name);
        return isFree;
      },
      release: (name: string) => void claimed.delete(name),
    };
    const server = new StandInCalls();
    const messages = new MessageRepository(new StandInPreviews(), server.calls);
    messages.attachSessionHooks({ scopeOf: () => now.scope, absorbForeign: () => {} });
    const kept = new KeptMedia({ files, tabs, messages, memberId: () => memberId });
    await kept.restore();
    const frames: { clientMsgId: string; text: string }[] = [];
    const uploads: (() => void)[] = [];
    const queue = new SendQueue({
      memberId: () => memberId,
      memberName: () => '我',
      messages,
      chosenSession: () => undefined,
      sendFrame: (frame) => frames.push(frame as (typeof frames)[number]) > 0,
      suspectHalfOpen: () => {},
      upload: ({ name }) =>
        new Promise((resolve, reject) => {
          if (now.failure) reject(now.failure);
          uploads.push(() => resolve({ url: `/files/${name}`, name }));
        }),
      warm: () => {},
    });
    const send = (text: string, isKept?: boolean) => {
      const file = new Blob(['png'], { type: 'image/png' });
      queue.sendMedia({ channelId: 'c', file, name: 'a.png', msgType: 'image', text, isKept });
      return settled();
    };
    const shown = () =>
      messages.messagesOf('c').map(({ id, text }) => [text, messages.sendStateOf(id)]);
    const close = () => {
      for (const name of own) claimed.delete(name);
    };
    return { messages, server, kept, queue, frames, uploads, send, shown, close };
  };
  return { open, now, files, stored: () => files.list('unsent_files') };
}

test('a picture whose upload the end of the page cut off can be sent again from the next one', async () => {
  const { open, files, stored } = device();
  const first = await open();
  await first.send('看看');
  await first.send('shared', true);
  // The page went while this was being stored.
  for (const path of ['unsent_files/local-x', 'unsent_files/local-x.json'])
    await files.create(path);
  expect((await open()).shown()).toEqual([]);
  first.close();

  const next = await open();
  expect(next.shown()).toEqual([['看看', 'failed']]);
  const id = next.messages.messagesOf('c')[0]?.id ?? '';
  expect(next.messages.localFileOf(id)).toMatchObject({ size: 3, type: 'image/png' });
  next.queue.retry('c', id);
  await settled();
  next.uploads[0]?.();
  await settled();
  const [{ clientMsgId, text } = { clientMsgId: '', text: '' }] = next.frames;
  expect([`local-${clientMsgId}`, text]).toEqual([id, '看看']);
  const sent = message('m1', 20, { text });
  next.messages.applyServerMessage(
    ClientMsgNewEnvelope.of({ channelId: 'c', message: sent, clientMsgId }),
  );
  await settled();
  expect(await stored()).toEqual([]);
});

test('one that was uploaded by then stays until the history shows that it has arrived', async () => {
  const { open, stored } = device();
  const first = await open();
  await first.send('看看');
  first.uploads[0]?.();
  await settled();
  const echo = first.messages.messagesOf('c')[0];
  first.close();

  const next = await open();
  expect(next.shown()).toEqual([['看看', 'failed']]);
  const loading = next.messages.history.refetchHistory('c');
  await next.server.next().answer([{ ...echo, id: 'm1', orderSeq: 1 }]);
  await loading;
  expect(next.shown()).toEqual([['看看', undefined]]);
  await settled();
  expect(await stored()).toEqual([]);
});

test('one that the server refuses for good is gone with the page, one that found no way is not', async () => {
  const { open, now, stored } = device();
  const first = await open();
  now.failure = KelvoApiError.noReply();
  await first.send('no network');
  now.failure = new KelvoApiError({ status: 413, error: 'too large' });
  await first.send('too large');
  expect(first.shown()).toEqual([
    ['no network', 'failed'],
    ['too large', 'failed'],
  ]);
  first.close();
  const next = await open();
  expect(next.shown()).toEqual([['no network', 'failed']]);
  await settled();
  expect(await stored()).toHaveLength(1);
});

test('one that comes back is given up with that page, unless the member sends it again', async () => {
  const { open, now } = device();
  now.failure = KelvoApiError.noReply();
  const first = await open();
  await first.send('看看');
  first.close();
  const second = await open();
  second.queue.retry('c', second.messages.messagesOf('c')[0]?.id ?? '');
  await settled();
  second.close();
  const third = await open();
  expect(third.shown()).toEqual([['看看', 'failed']]);
  await settled();
  third.close();
  expect((await open()).shown()).toEqual([]);
});

test('one that arrived is no failed one, though the page went before it noted the upload', async () => {
  const { open } = device();
  const first = await open();
  await first.send('看看');
  const [echo] = first.messages.messagesOf('c');
  first.close();
  const { messages, server, shown } = await open();
  const loading = messages.history.refetchHistory('c');
  const media = { ...echo?.media, url: '/files/a.png' };
  await server.next().answer([{ ...echo, id: 'm1', orderSeq: 1, media }]);
  await loading;
  expect(shown()).toEqual([['看看', undefined]]);
});

test('one that waits in a session is in no other after a reload', async () => {
  const { open, now } = device();
  now.scope = 'none';
  const first = await open();
  await first.send('看看');
  first.close();

  now.scope = undefined;
  const { messages, server, shown } = await open();
  const load = async (scope: string) => {
    now.scope = scope;
    const loading = messages.history.refetchHistory('c');
    await server.next().answer([]);
    await loading;
    return shown();
  };
  expect(await load('shop')).toEqual([]);
  expect(await load('none')).toEqual([['看看', 'failed']]);
});

test('nothing is left for the next member', async () => {
  const { open, stored } = device();
  const { send, kept, close } = await open();
  await send('one');
  close();
  expect((await open('somebody else')).shown()).toEqual([]);
  await send('two');
  await kept.clearOnLogout();
  expect(await stored()).toEqual([]);
});
