/*
 * Runs composers against a test chat with storage in memory, where pages of one chat are open
 * together or one after the other. `pagesOf` builds what these pages share, and each call of its
 * `open` adds a view with a composer that has already started; `leave` ends that composer. The
 * tests follow what passes between pages: drafts, a picture that comes late, and words that the
 * server refused.
 */
import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { SessionGovernor } from '../../../data/link/session_governor';
import { MediaCaptureGateway } from '../../../data/media/media_capture_gateway';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { ClientMsgRejectedEnvelope } from '../../../protocol/server_envelopes';
import { TestChat } from '../testing/test_chat';
import { startDrafts } from '../testing/test_drafts';
import { ComposerState } from './composer_state';

/** `open` makes the composer of one more page of the chat. */
function pagesOf(chat: TestChat, pick: () => Promise<File | undefined> = async () => undefined) {
  const { channels, messages, members } = chat;
  const storage = new MemoryKeyValueStorage();
  const { drafts, refused, extras } = startDrafts({ storage, messages, channels, members });
  const page = {
    channelId: 'c',
    hint: () => {},
    toastBottom: () => undefined,
    locate: async () => {},
    sendToBottom: () => {},
    replyTarget: new ValueNotifier(undefined),
    setReplyTarget: () => {},
    editText: () => {},
    openProfile: () => {},
  };
  const gateway = new MediaCaptureGateway({
    picker: { pick },
    imageSizeOf: async () => undefined,
    // No test here records, so a request for a recorder throws.
    createRecorder: () => expect.unreachable(),
  });
  const governor = new SessionGovernor(() => undefined);
  const open = () => {
    const view = chat.open();
    const composer = new ComposerState({
      chat: view,
      page,
      drafts,
      refused,
      extras,
      members,
      gateway,
      governor,
    });
    return { composer, leave: composer.start() };
  };
  return open;
}

test('what was sent does not come back with a page of the same chat that leaves late', () => {
  const chat = new TestChat();
  const open = pagesOf(chat);
  const first = open();
  first.composer.input.set('我到了');
  first.composer.saveDraft();
  const second = open();
  expect(second.composer.input.text.value).toBe('我到了');
  second.composer.send();
  expect(chat.frames.map(({ text }) => text)).toEqual(['我到了']);
  // Leaving saves the draft, and this composer's own input still holds the sent words. They must
  // not be written over the empty draft, so `saveDraft` asks first whether its composer is the
  // newest of the chat.
  first.leave();
  expect(chat.channels.draftOf('c')).toBe('');
  second.leave();
});

test('a picture that comes when its page is gone waits on the next page of the chat', async () => {
  const picture = new File(['…'], '图.png', { type: 'image/png' });
  const open = pagesOf(new TestChat(), async () => picture);
  const first = open();
  // Not awaited yet, so that the page can leave while the picture is still on its way.
  const picking = first.composer.stageImage(false);
  first.leave();
  // Both composers get the same list from `imagesOf`, so what the first one stages appears in the
  // second.
  const { composer } = open();
  await picking;
  expect(composer.staged.value.map(({ image }) => image.file)).toEqual([picture]);
});

test('what is refused where nothing can be written any more stays in the chat', async () => {
  const chat = new TestChat({ channelType: 'group' });
  const { composer } = pagesOf(chat)();
  composer.input.set('写了很久的一段话');
  composer.send();
  // From here on nothing can be written in the group, so words put back into the input would be
  // lost to the member.
  chat.channels.applyLeft('c');
  await Promise.resolve();
  const clientMsgId = chat.frames[0]?.clientMsgId;
  chat.messages.applyRejected(ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId }));
  expect(composer.input.text.value).toBe('');
  expect(chat.messages.sendStateOf(`local-${clientMsgId}`)).toBe('failed');
});

test('what is refused before the composer is on screen is in it', () => {
  const chat = new TestChat();
  const { composer, leave } = pagesOf(chat)();
  // The composer is no longer noted for refused messages, so the refusal below reaches the chat's
  // draft and not the input.
  leave();
  chat.open().writing.send({ text: '分享来的' });
  const clientMsgId = chat.frames[0]?.clientMsgId;
  chat.messages.applyRejected(ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId }));
  expect(composer.input.text.value).toBe('');
  // Starting takes the draft again, which fills the input only because it is empty.
  composer.start();
  expect(composer.input.text.value).toBe('分享来的');
});
