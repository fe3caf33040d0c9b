import type { Message } from '../../../protocol/message';
import * as ChatBillingErrorRule from './chat_billing_error_rule';
import type { ChatBerrDisposal } from './chat_item_vms';
import type { ChatWriting } from './chat_writing';

interface ChatBerrSetup {
  readonly chat: { readonly isDm: boolean; readonly memberId: string | undefined };
  readonly writing: Pick<ChatWriting, 'send'>;
  readonly messages: () => readonly Message[];
  readonly onChange: () => void;
}

/** What the member does about messages that failed for want of credit. */
export class ChatBerrDisposals {
  readonly byMessageId = new Map<string, ChatBerrDisposal>();
  readonly #setup: ChatBerrSetup;
  /** The local ids of those that were sent again, and the errors that they answer. */
  readonly #errorOf = new Map<string, string>();

  constructor(setup: ChatBerrSetup) {
    this.#setup = setup;
  }

  /** The agent has another model now. Answers what the member can do about the message that failed. */
  applyBerrSwitched(
    messageId: string,
    modelName: string | undefined,
  ): ChatBillingErrorRule.ChatBerrTrigger['kind'] {
    const { chat } = this.#setup;
    const messages = this.#setup.messages();
    const error = messages.find(({ id }) => id === messageId);
    if (!error) return 'none';
    const about = { isGroup: !chat.isDm, myId: chat.memberId, messages };
    const trigger = ChatBillingErrorRule.resolveTrigger(error, about);
    this.#put(messageId, { kind: 'switched', modelName, trigger });
    return trigger.kind;
  }

  /** Sends the message that failed once more; gives its local id. */
  resendBerrTrigger(messageId: string): string | undefined {
    const disposal = this.byMessageId.get(messageId);
    if (disposal?.kind !== 'switched' || disposal.trigger.kind !== 'resend') return undefined;
    const localId = this.#setup.writing.send(disposal.trigger);
    if (!localId) return undefined;
    this.#errorOf.set(localId, messageId);
    this.#put(messageId, { ...disposal, kind: 'resent' });
    return localId;
  }

  /** The server refused the message, or the member gave it up: it was not sent again after all. */
  noteNotSent(localId: string): void {
    const messageId = this.#errorOf.get(localId);
    const disposal = messageId && this.byMessageId.get(messageId);
    if (disposal) this.#put(messageId, { ...disposal, kind: 'switched' });
  }

  #put(messageId: string, disposal: ChatBerrDisposal): void {
    this.byMessageId.set(messageId, disposal);
    this.#setup.onChange();
  }
}
