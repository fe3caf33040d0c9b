import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { SessionGovernor } from '../../../data/link/session_governor';
import { MediaCaptureGateway } from '../../../data/media/media_capture_gateway';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { TestChat } from '../testing/test_chat';
import { startDrafts } from '../testing/test_drafts';
import { ComposerState } from './composer_state';
import { DraftExtras } from './draft_extras';

test('what was sent does not come back with a page of the same chat that leaves late', () => {
  const chat = new TestChat();
  const { channels, messages, members } = chat;
  const storage = new MemoryKeyValueStorage();
  const { drafts, refused } = startDrafts({ storage, messages, channels, members });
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
    picker: { pick: async () => undefined },
    imageSizeOf: async () => undefined,
    createRecorder: () => expect.unreachable(),
  });
  const governor = new SessionGovernor(() => undefined);
  const extras = new DraftExtras();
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

  const first = open();
  first.composer.input.set('我到了');
  first.composer.saveDraft();
  const second = open();
  expect(second.composer.input.text.value).toBe('我到了');
  second.composer.send();
  expect(chat.frames.map(({ text }) => text)).toEqual(['我到了']);
  first.leave();
  expect(channels.draftOf('c')).toBe('');
  second.leave();
});
