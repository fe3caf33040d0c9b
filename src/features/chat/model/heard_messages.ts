/*
 * Turns the deltas of an open chat into texts in `said`, which stand there for a short time. A
 * delta may put a message id among the awaited ones; then every awaited message is looked up again
 * in the rows of the chat, and those no longer streaming leave the set, whether they are said or
 * not. Each new text restarts the one timer that empties the list.
 */
import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { stripMarkdown } from '../../../core/strip_markdown';
import { replyPreviewOf } from '../../../data/messages/reply_snapshot';
import type { Message } from '../../../protocol/message';
import type { ChatViewDelta } from './chat_item_vms';
import { messageKeyOf } from './chat_row_list';
import type { ChatViewController } from './chat_view_controller';

/** Milliseconds that a screen reader has to take up what is said. */
const sayingTime = 3000;

interface SaidMessage {
  readonly id: string;
  readonly text: string;
}

/** What a screen reader says of the messages that others write while the chat is open: each once, when it is whole. */
export class HeardMessages {
  readonly said = new ValueNotifier<readonly SaidMessage[]>([]);
  readonly #chat: Pick<ChatViewController, 'messageRows' | 'memberId'>;
  /** Came or grew, and have not been said. */
  readonly #awaited = new Set<string>();
  readonly #stop: Unsubscribe;
  #silence?: ReturnType<typeof setTimeout>;

  constructor(chat: Pick<ChatViewController, 'deltas' | 'messageRows' | 'memberId'>) {
    this.#chat = chat;
    this.#stop = chat.deltas.listen((delta) => this.#onDelta(delta));
  }

  dispose(): void {
    this.#stop();
    clearTimeout(this.#silence);
    this.said.dispose();
  }

  #onDelta({ type, messageId }: ChatViewDelta): void {
    // A reset without an id adds nothing, so what came whole while the app was away stays unsaid;
    // the awaited ones are still looked at again.
    if (messageId !== undefined) {
      const isGrowing = this.#messageOf(messageId)?.status === 'streaming';
      if (type === 'append' || isGrowing) this.#awaited.add(messageId);
    }
    for (const id of this.#awaited) {
      const message = this.#messageOf(id);
      if (message?.status === 'streaming') continue;
      // Also reached when the row is gone, so that its id does not wait forever.
      this.#awaited.delete(id);
      const isNews = message && message.senderId !== this.#chat.memberId;
      if (isNews && message.status !== 'recalled') this.#say({ id, text: spokenTextOf(message) });
    }
  }

  #messageOf(id: string): Message | undefined {
    return this.#chat.messageRows.messageOf(messageKeyOf(id));
  }

  #say(message: SaidMessage): void {
    this.said.value = [...this.said.value, message];
    clearTimeout(this.#silence);
    // Texts said at 0 and 2 seconds both stand until second 5.
    this.#silence = setTimeout(() => {
      this.said.value = [];
    }, sayingTime);
  }
}

function spokenTextOf(message: Message): string {
  const { senderName, msgType, text } = message;
  if (msgType === 'system') return text;
  const isFile = msgType === 'image' || msgType === 'file';
  // An image from 林见 gives 林见：[图片], and a bold 在 gives 林见：在.
  return `${senderName}：${isFile ? replyPreviewOf(message) : stripMarkdown(text)}`;
}
