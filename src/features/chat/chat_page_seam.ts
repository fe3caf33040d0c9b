import { createContext, useContext } from 'react';
import type { ValueListenable } from '../../core/notifier';
import type { Message } from '../../protocol/message';

/** What rows, cards and sheets of a conversation ask of the page that they are on. */
export interface ChatPageSeam {
  readonly channelId: string;
  /** Tells the member something just above the composer; as a failure unless `ok`. */
  hint(text: string, options?: { ok?: boolean }): void;
  /** Where such a toast floats, from the lower edge of the window; for toasts of one's own making. */
  toastBottom(): number | undefined;
  /** Brings the message into view, from wherever in the history, and lets it glow. */
  locate(messageId: string): Promise<void>;
  /** After the member sent something: the newest message comes into view, and nothing counts as unread. */
  sendToBottom(): void;
  /** The message that the next one replies to. */
  readonly replyTarget: ValueListenable<Message | undefined>;
  /** Also brings the composer into focus when there is a message. */
  setReplyTarget(message: Message | undefined): void;
  /** Adds the text to what is written, keeps that as the draft, and lets the member go on writing. */
  editText(text: string): void;
  openProfile(profile: ChatProfileRequest): void;
}

export interface ChatProfileRequest {
  readonly userId: string;
  /** Where it was asked for, in the window; the card opens beside it on tablets. */
  readonly anchor?: DOMRect;
  /** Whether it is an agent, if the caller knows. */
  readonly isAgent?: boolean;
}

export const ChatPageContext = createContext<ChatPageSeam | undefined>(undefined);

export function useChatPage(): ChatPageSeam {
  const page = useContext(ChatPageContext);
  if (!page) throw new Error('no conversation around a view that belongs into one');
  return page;
}
