import { nowMs } from '../../core/time_stamp_util';
import { clientReadMarkEnvelope } from '../../protocol/client_frames';

interface ReadChannels {
  channelOf(channelId: string): { readonly lastActiveTs: number } | undefined;
  markChannelRead(channelId: string): void;
}

/** Tells the server how far the member has read, and clears the chat's unread count. */
export class ReadMarker {
  readonly #channels: ReadChannels;
  readonly #sendFrame: (frame: object) => boolean;

  constructor(channels: ReadChannels, sendFrame: (frame: object) => boolean) {
    this.#channels = channels;
    this.#sendFrame = sendFrame;
  }

  /** Whether the mark went out; without it the count stays, for a later try. */
  markRead(channelId: string): boolean {
    const ts = nowMs();
    // The device's clock may be behind the server's.
    const lastReadTs = Math.max(ts, this.#channels.channelOf(channelId)?.lastActiveTs ?? 0);
    if (!this.#sendFrame(clientReadMarkEnvelope({ ts, channelId, lastReadTs }))) return false;
    this.#channels.markChannelRead(channelId);
    return true;
  }
}
