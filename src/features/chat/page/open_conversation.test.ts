/*
 * Checks when a refused message leads to a toast, with a real conversation over a test chat and a
 * mocked toast. The conversation listens for refusals from enter() until the function it returned
 * is called.
 */
import { expect, test, vi } from 'vitest';
import { ClientMsgRejectedEnvelope } from '../../../protocol/server_envelopes';
import type { OverlayHost } from '../../../widgets/overlays/overlay_context';
import { ChatHandover } from '../model/chat_handover';
import { TestChat } from '../testing/test_chat';
import { OpenConversation } from './open_conversation';

test('a refusal is told on the device that sent the message, and nothing once its page is gone', async () => {
  const stores = new TestChat();
  const show = vi.fn();
  const conversation = new OpenConversation({
    chat: await stores.openWith([]),
    handover: new ChatHandover(),
    extras: { quoteOf: () => undefined, setQuote: () => {}, loaded: Promise.resolve() },
    overlays: { toast: { show } } as unknown as OverlayHost,
    timing: { begin: () => ({ end: () => {}, cancel: () => {} }) },
    contacts: { ensureLoaded: async () => {} },
    openProfile: () => {},
  });
  const leave = conversation.enter();
  const refuse = (clientMsgId?: string) =>
    stores.messages.applyRejected(
      ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId, reason: '服务器正忙' }),
    );
  // This id belongs to nothing sent from here, so no toast may come of it.
  refuse('of another device');
  expect(show).not.toHaveBeenCalled();
  conversation.chat.writing.send({ text: '周五' });
  refuse(stores.frames[0]?.clientMsgId);
  // The reason is shown as it came, as no text of our own replaces it. No composer row is set, so
  // bottom is undefined, which this matcher ignores.
  expect(show).toHaveBeenCalledWith('alert', '服务器正忙', { failed: true });
  leave();
  conversation.dispose();
  // What came of a recall may be known only now, when another chat is on screen.
  conversation.hint('撤回失败');
  // Still the one call from before: dispose() makes hint() return early.
  expect(show).toHaveBeenCalledOnce();
});
