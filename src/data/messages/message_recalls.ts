import { asMap } from '../../core/wire_json';
import type { Message } from '../../protocol/message';
import { answerOnce, answerOrRead } from '../answer_once';
import { RollbackResult } from '../api/chat_api';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import type { MessageRepository } from './message_repository';

interface RecallsSetup {
  readonly client: Pick<
    KelvoRestClient,
    'recallMessage' | 'rollbackMessage' | 'fetchMessageContext' | 'fetchMessages'
  >;
  readonly messages: Pick<MessageRepository, 'viewMessagesOf'>;
  readonly memberId: string | undefined;
}

/**
 * Takes messages back, or fails with the server's error. Where the answer got lost, the chat tells what became of it: as
 * the live link has brought it here, else as the server has it.
 */
export function messageRecalls({ client, messages, memberId: userId = '' }: RecallsSetup) {
  return {
    recall: ({ id: messageId, channelId }: Message) =>
      answerOnce(client.recallMessage(messageId), async () => {
        const isRecalled = (chat: readonly Message[]) =>
          chat.some(({ id, status }) => id === messageId && status === 'recalled');
        if (isRecalled(messages.viewMessagesOf(channelId))) return false;
        const around = await client.fetchMessageContext({ channelId, messageId, userId });
        return !isRecalled(around.messages);
      }),

    /** Takes back what came after the message. */
    rollBack({ id: anchorId, channelId }: Message): Promise<RollbackResult> {
      // It may have been rolled back to the same message before.
      const known = new Set(messages.viewMessagesOf(channelId).map(({ id }) => id));
      const noteIn = (chat: readonly Message[]) =>
        chat.find(({ id, cardPayload }) => {
          const { sysEvent, rollbackAnchorId } = asMap(cardPayload) ?? {};
          return !known.has(id) && sysEvent === 'rollback' && rollbackAnchorId === anchorId;
        });
      return answerOrRead(
        client.rollbackMessage(anchorId),
        async () => {
          const note =
            noteIn(messages.viewMessagesOf(channelId)) ??
            noteIn(await client.fetchMessages(channelId));
          return note && RollbackResult.fromJson(note.cardPayload);
        },
        () => true,
      );
    },
  };
}
