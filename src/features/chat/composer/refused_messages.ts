import type { Unsubscribe } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { everyoneId, everyoneName } from '../../../data/messages/mention_rule';
import type {
  MessageRejection,
  MessageRepository,
} from '../../../data/messages/message_repository';
import type { Message } from '../../../protocol/message';
import { type KeptDrafts, keptDrafts, type PickedMention } from './kept_drafts';

interface RefusedMessagesSetup {
  readonly messages: Pick<MessageRepository, 'rejections' | 'own'>;
  readonly drafts: KeptDrafts;
  /** Holds the drafts for the conversation list. */
  readonly channels: {
    draftOf(channelId: string): string;
    setDraft(channelId: string, text: string): void;
  };
  readonly members: {
    memberOf(channelId: string, userId: string): { readonly name: string } | undefined;
  };
}

export interface OpenComposer {
  readonly channelId: string;
  /** Adds a message that the server refused to what is written; false when it has no place there. */
  readonly takeBack: (refused: Message, mentions: readonly PickedMention[]) => boolean;
}

/**
 * Gives what the server refused back to its writer: to the chat's composer, or to its draft while there is none. What
 * neither can hold waits in the chat, to be sent again.
 */
export class RefusedMessages {
  readonly #setup: RefusedMessagesSetup;
  readonly #composers = new Set<OpenComposer>();

  constructor(setup: RefusedMessagesSetup) {
    this.#setup = setup;
    setup.messages.rejections.listen((rejection) => this.#giveBack(rejection));
  }

  /** A composer is there, until what is returned is called. */
  noteComposer(composer: OpenComposer): Unsubscribe {
    this.#composers.add(composer);
    return () => this.#composers.delete(composer);
  }

  /** False once the same chat has been opened again, though the page of this one is still there. */
  isNewest(composer: OpenComposer): boolean {
    const newest = this.#composerOf(composer.channelId);
    return newest === undefined || newest === composer;
  }

  #composerOf(channelId: string): OpenComposer | undefined {
    return [...this.#composers].findLast((composer) => composer.channelId === channelId);
  }

  #giveBack({ channelId, refused, stays, watched }: MessageRejection): void {
    if (!refused || stays || watched) return;
    const { channels, drafts, messages } = this.#setup;
    const { echo } = refused;
    const mentions = this.#mentionsOf(echo);
    const composer = this.#composerOf(channelId);
    if (composer?.takeBack(echo, mentions)) return;
    if (composer || echo.media) {
      messages.own.bringBack({ ...refused, state: 'failed', sentAt: undefined });
      return;
    }
    const written = channels.draftOf(channelId);
    const text = written ? `${written}\n${echo.text}` : echo.text;
    const known = drafts.draftOf(channelId)?.mentions ?? [];
    drafts.keep(channelId, { text, mentions: [...known, ...mentions] });
    channels.setDraft(channelId, text);
  }

  #mentionsOf({ channelId, mentions = [] }: Message): readonly PickedMention[] {
    return mentions.flatMap((id) => {
      const { members } = this.#setup;
      const name = id === everyoneId ? everyoneName : members.memberOf(channelId, id)?.name;
      return name ? { id, name } : [];
    });
  }
}

export const refusedMessages: Provider<RefusedMessages> = provider(
  'refusedMessages',
  (ref) =>
    new RefusedMessages({
      messages: ref.get(DataProviders.messageRepository),
      drafts: ref.get(keptDrafts),
      channels: ref.get(DataProviders.channelRepository),
      members: ref.get(DataProviders.channelMemberDirectory),
    }),
);
