import { nowMs } from '../../core/time_stamp_util';
import { clientReadMarkEnvelope } from '../../protocol/client_frames';
import type { WsConnectionState } from '../link/kelvo_ws_client';

interface ReadChannels {
  channelOf(channelId: string): { readonly lastActiveTs: number } | undefined;
  markChannelRead(channelId: string): void;
}

/** Tells the server how far the member has read, and clears the chat's unread count. */
export class ReadMarker {
  readonly #channels: ReadChannels;
  readonly #sendFrame: (frame: object) => boolean;
  /** How far the member has read in chats while the link was down. */
  readonly #unsent = new Map<string, number>();

  constructor(channels: ReadChannels, sendFrame: (frame: object) => boolean) {
    this.#channels = channels;
    this.#sendFrame = sendFrame;
  }

  /** Whether the mark went out; without it the count stays until the link is back. */
  markRead(channelId: string): boolean {
    // The device's clock may be behind the server's.
    const lastActiveTs = this.#channels.channelOf(channelId)?.lastActiveTs ?? 0;
    return this.#send(channelId, Math.max(nowMs(), lastActiveTs));
  }

  handleConnectionState(state: WsConnectionState): void {
    if (state !== 'connected') return;
    for (const [channelId, lastReadTs] of [...this.#unsent]) this.#send(channelId, lastReadTs);
  }

  clearOnLogout(): void {
    this.#unsent.clear();
  }

  #send(channelId: string, lastReadTs: number): boolean {
    const isSent = this.#sendFrame(clientReadMarkEnvelope({ ts: nowMs(), channelId, lastReadTs }));
    if (isSent) {
      this.#unsent.delete(channelId);
      this.#channels.markChannelRead(channelId);
    } else {
      this.#unsent.set(channelId, lastReadTs);
    }
    return isSent;
  }
}
