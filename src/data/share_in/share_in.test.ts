/*
 * Runs the folders, inbox, sender and send queue together on an in-memory file store with a faked
 * host, and follows shared batches from hand-over to deletion. `device` keeps what outlasts a run:
 * the files, the tab claims, the clock and the batches not yet fetched. Each `start` builds new
 * objects on top of these, so a second call acts as another tab or, after `end`, as a restart. A
 * test shares first, then awaits `inbox.start()` and sends what `pending` holds. Uploads stay open
 * until the test ends them, so the states in between can be checked.
 */
import { expect, test, vi } from 'vitest';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { MessageRepository } from '../messages/message_repository';
import { SendQueue } from '../messages/send_queue';
import { noSessions, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import { HostShares } from './host_shares';
import { ShareFolders } from './share_folders';
import { ShareInbox } from './share_inbox';
import { ShareSender } from './share_sender';

const png = { kind: 'file', path: 'a.png', mime: 'image/png' };
const pdf = { kind: 'file', path: 'in/b.pdf', name: '报告.pdf' };
const words = { kind: 'text', text: '看看' };
const lines = { kind: 'text', text: '一\r\n二' };

/** A device with its files, on which the app can start more than once. */
function device() {
  const files = new MemoryFileStore();
  const claimed = new Set<string>();
  // Stands still unless a test moves it, so the age of a folder is exact to the millisecond.
  const clock = { now: 1_000_000 };
  /** Whether there is room for the files of messages. */
  const room = { isLeft: false };
  const handedOver: { dir: string; manifest: string }[] = [];
  const calls: string[] = [];

  /** One run of the app, in a tab of its own. */
  const start = ({ signedIn = true } = {}) => {
    // `claimed` is what every run on the device sees; `own` is what this run took, so that `end`
    // frees its claims and leaves those of other runs alone.
    const own = new Set<string>();
    const tabs = {
      claim: async (name: string) => {
        if (claimed.has(name)) return false;
        own.add(name);
        claimed.add(name);
        return true;
      },
      release: (name: string) => void claimed.delete(name),
    };
    const folders = new ShareFolders({ files, tabs, now: () => clock.now });
    const callOrThrow = async (_: string, method: string, args: Record<string, unknown> = {}) => {
      // The log joins the method with its argument values, which is why a test can expect
      // 'readFile /shares/2-x a.png'.
      calls.push(`${method} ${Object.values(args).join(' ')}`);
      // `splice(0)` empties the list while returning it, so each batch is handed over once and a
      // later call gets none.
      if (method === 'takePending') return { batches: handedOver.splice(0), root: '/shares' };
      // The content of a file is its own path: 'a.png' gives five bytes, the size that the first
      // test expects.
      return method === 'readFile' ? new Blob([`${args.path}`]) : undefined;
    };
    const host = new HostShares(
      { callOrThrow, call: callOrThrow, listen: () => () => {} },
      folders,
    );
    const inbox = new ShareInbox({ folders, host });
    const messages = new MessageRepository(new StandInPreviews(), new StandInCalls().calls);
    const uploads: { name: string; end: (ok: boolean) => void }[] = [];
    const queue = new SendQueue({
      memberId: () => (signedIn ? 'me' : undefined),
      memberName: () => '我',
      messages,
      sessions: noSessions,
      sendFrame: () => true,
      suspectHalfOpen: () => {},
      upload: ({ name }) =>
        new Promise((resolve, reject) => {
          // Nothing settles an upload but this callback: true resolves it with an address, false
          // rejects it as a failed upload.
          const end = (ok: boolean) => (ok ? resolve({ url: `/files/${name}`, name }) : reject());
          uploads.push({ name, end });
        }),
      warm: () => {},
    });
    const imageSizeOf = vi.fn(async () => ({ w: 3, h: 2 }));
    const kept = { hasFiles: async () => room.isLeft };
    const sender = new ShareSender({ queue, messages, kept, inbox, folders, imageSizeOf });
    const end = () => {
      for (const name of own) claimed.delete(name);
    };
    // Missing names and empty texts are filtered out, so a plain text gives 'text 看看' and a
    // picture without a caption 'image a.png'.
    const sent = () =>
      messages.messagesOf('c').map(({ msgType, text, media }) => {
        return [msgType, media?.name, text].filter(Boolean).join(' ');
      });
    return { inbox, sender, queue, messages, uploads, sent, end };
  };

  const share = (items: readonly unknown[], createdAt = clock.now) =>
    handedOver.push({
      dir: `/shares/${createdAt}-x`,
      manifest: JSON.stringify({ createdAt, items }),
    });
  const stored = () => files.list('share_inbox');
  return { start, share, handedOver, calls, stored, clock, room, files };
}

// The batch made at 2 wins over the one made at 1 although it was handed over first, so the time
// decides and not the order of arrival. Items that cannot be used stay in the batch as failed
// ones, so the member can be told of them.
test('what a host hands over is copied, and only the newest batch stays', async () => {
  const { start, share, calls, stored, handedOver } = device();
  share([png, { kind: 'file', path: '../secret' }, { kind: 'contact' }], 2);
  share([words], 1);
  handedOver.push({ dir: '/shares/3-x', manifest: '{' });
  const { inbox } = start();
  await inbox.start();
  expect(inbox.pending.value?.items).toMatchObject([
    { kind: 'file', name: 'a.png', mime: 'image/png', file: { size: 5 } },
    { kind: 'failed', reason: '清单里的文件路径不合法' },
    { kind: 'failed', reason: '不认识的分享项类型：contact' },
  ]);
  expect(await stored()).toHaveLength(1);
  // Only a.png is read; the path that leads out of the folder never reaches the host. Every folder
  // is released, the one with the broken manifest too.
  expect(calls).toEqual([
    'takePending true',
    'readFile /shares/2-x a.png',
    'release /shares/2-x',
    'release /shares/1-x',
    'release /shares/3-x',
  ]);
  await inbox.refresh();
  expect(calls.at(-1)).toBe('takePending false');
});

test('what waits is there again after a restart, but in one tab at a time', async () => {
  const { start, share } = device();
  share([words]);
  const first = start();
  await first.inbox.start();
  // The first run still holds its claim on the folder here, so the second finds nothing until
  // `first.end()` has freed it and it looks again.
  const second = start();
  await second.inbox.start();
  expect(second.inbox.pending.value).toBeUndefined();
  first.end();
  await second.inbox.refresh();
  expect(second.inbox.pending.value?.items).toEqual([words]);
});

test('files go one after the other, the first with the text, and stay until they are uploaded', async () => {
  const { start, share, stored } = device();
  share([words, png, pdf, { kind: 'text', text: 'https://a.b' }]);
  const { inbox, sender, uploads, sent, queue, messages } = start();
  await inbox.start();
  const batch = inbox.pending.value;
  if (!batch) throw new Error('nothing pending');
  await sender.send(batch, 'c');
  expect(inbox.pending.value).toBeUndefined();
  // Both texts become the caption of the first message, joined by a line break; the second message
  // carries none.
  expect(sent()).toEqual(['image a.png 看看\nhttps://a.b', 'file 报告.pdf']);
  expect(messages.messagesOf('c')[0]?.media).toMatchObject({ w: 3, h: 2 });
  await settled();
  // Both messages are listed already, but the second upload does not begin before the first has
  // ended.
  expect(uploads.map(({ name }) => name)).toEqual(['a.png']);
  uploads[0]?.end(true);
  await settled();
  uploads[1]?.end(false);
  await settled();
  expect(await stored()).toHaveLength(1);
  // The retry adds a third entry to `uploads`. Only when that one succeeds does no message need
  // the files any more, and the folder goes.
  queue.retry('c', messages.messagesOf('c')[1]?.id ?? '');
  await settled();
  uploads[2]?.end(true);
  await settled();
  expect(await stored()).toEqual([]);
});

test.each([false, true])(
  'an upload that was cut off is reported at the next start, unless its message is kept: %s',
  async (isKept) => {
    const { start, share, stored, room } = device();
    room.isLeft = isKept;
    share([png]);
    const first = start();
    await first.inbox.start();
    if (first.inbox.pending.value) await first.sender.send(first.inbox.pending.value, 'c');
    const other = start();
    // The run that sends is still alive and holds its claim, so its batch does not count as cut
    // off.
    expect(await other.sender.sweepOutbox()).toBe(false);
    first.end();
    await other.inbox.start();
    // A batch that was marked as sent is not offered to the member again, even though its upload
    // never ended.
    expect(other.inbox.pending.value).toBeUndefined();
    expect(await other.sender.sweepOutbox()).toBe(!isKept);
    expect(await stored()).toEqual([]);
    // The sweep before has removed the folder, so the same loss is reported once only.
    expect(await other.sender.sweepOutbox()).toBe(false);
  },
);

test('what was still on its way when the member signed out is gone, and nobody hears of it', async () => {
  const { start, share, stored } = device();
  share([png]);
  const { inbox, sender, uploads, end } = start();
  await inbox.start();
  if (inbox.pending.value) await sender.send(inbox.pending.value, 'c');
  await settled();
  expect(uploads).toHaveLength(1);
  // This ends the watch over the upload and releases the batch, though the upload itself is still
  // open.
  sender.clearOnLogout();
  await settled();
  expect(await stored()).toEqual([]);
  end();
  expect(await start().sender.sweepOutbox()).toBe(false);
});

// With no member id the queue takes no message. As none was queued, the sender marks the batch as
// waiting and puts the very same object back into `pending`.
test('when nobody is signed in any more, the files wait for the next sign-in', async () => {
  const { start, share } = device();
  share([png]);
  const { inbox, sender } = start({ signedIn: false });
  await inbox.start();
  const batch = inbox.pending.value;
  if (!batch) throw new Error('nothing pending');
  await sender.send(batch, 'c');
  expect(inbox.pending.value).toBe(batch);
});

test('texts alone are messages of their own', async () => {
  const { start, share, stored } = device();
  share([words, lines]);
  const { inbox, sender, sent } = start();
  await inbox.start();
  if (inbox.pending.value) await sender.send(inbox.pending.value, 'c');
  // Without files nothing has to be waited for, so the folder is gone as soon as `send` resolves.
  // The '\r\n' that was shared has become '\n' in the message.
  expect(sent()).toEqual(['text 看看', 'text 一\n二']);
  expect(await stored()).toEqual([]);
});

test('a batch that never arrived as a whole goes after ten minutes', async () => {
  const { start, stored, clock, files } = device();
  const writer = await files.create(`share_inbox/${clock.now}-x.part`);
  await writer.close();
  // One millisecond short of ten minutes the folder stays; at exactly 600,000 it goes, so the
  // limit itself counts as expired.
  clock.now += 599_999;
  await start().inbox.start();
  expect(await stored()).toHaveLength(1);
  clock.now += 1;
  await start().inbox.start();
  expect(await stored()).toEqual([]);
});
