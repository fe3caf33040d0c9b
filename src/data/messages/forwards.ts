/*
 * Forwards a message to another chat and can find the resulting copy among that chat's messages,
 * since `make` has no message to return. `known` derives a time from the messages held here, and
 * `find` looks for the member's own messages that are later than the time it is given and have the
 * same content. The provider wires this to the REST client and the channel list, and clears it on
 * sign-out.
 */
import { type Provider, provider } from '../../core/providers';
import { sameValue } from '../../core/same_value';
import type { Message } from '../../protocol/message';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import type { ChannelRepository } from '../channels/channel_repository';
import * as DataProviders from '../data_providers';
import { keptEdits } from '../kept_edits';
import { type KeptCalls, MadeOnce } from '../made_once';

interface Forward {
  readonly message: Pick<Message, 'id' | 'msgType' | 'text' | 'media' | 'ts'>;
  readonly channelId: string;
}

interface ForwardsSetup {
  readonly client: Pick<KelvoRestClient, 'forwardMessage' | 'fetchMessages'>;
  readonly channels: Pick<ChannelRepository, 'channels'>;
  /**
   * Called anew for each message that `find` compares, so the sender is checked against whoever is
   * signed in by then.
   */
  readonly memberId: () => string | undefined;
  readonly kept: KeptCalls;
}

/** Sends messages on to other chats. The server answers without the new message. */
export class Forwards extends MadeOnce<Forward, Message | undefined, number> {
  constructor({ client, channels, memberId, kept }: ForwardsSetup) {
    super(kept, {
      kind: 'forward',
      async make({ message, channelId }) {
        await client.forwardMessage(message.id, channelId);
        return undefined;
      },
      idOf: (made) => made?.id ?? '',
      // The newest time of the server's that is known here.
      known: ({ message }) => Math.max(message.ts, ...channels.channels.map(confirmedAt)),
      // The bound is strict: with `since` at 5000, an equal message of 5000 is left out and one of
      // 5001 is kept. Several can match, and all are returned.
      async find({ message: { msgType, text, media }, channelId }, since) {
        const newest = await client.fetchMessages(channelId);
        return newest.filter(
          (one) =>
            one.ts > since &&
            one.senderId === memberId() &&
            one.msgType === msgType &&
            one.text === text &&
            sameValue([one.media?.name, one.media?.size], [media?.name, media?.size]),
        );
      },
    });
  }
}

/**
 * A last message without `orderSeq` counts as 0 and so cannot raise the bound. With a forwarded
 * message of 1000 and last messages of 5000 (with `orderSeq`) and 9000 (without), `known` gives
 * 5000; at 9000, `find` would miss a copy stamped 6000.
 */
function confirmedAt({ lastMessage }: ChannelRepository['channels'][number]): number {
  return lastMessage?.orderSeq ? lastMessage.ts : 0;
}

export const forwards: Provider<Forwards> = provider('forwards', (ref) => {
  const forwards = new Forwards({
    client: ref.get(DataProviders.restClient),
    channels: ref.get(DataProviders.channelRepository),
    memberId: DataProviders.memberId(ref),
    kept: ref.get(keptEdits),
  });
  DataProviders.onSignOut(ref, () => forwards.clear());
  return forwards;
});
