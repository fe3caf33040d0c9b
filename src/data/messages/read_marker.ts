import { nowMs } from '../../core/time_stamp_util';
import { clientReadMarkEnvelope } from '../../protocol/client_frames';
import type { SendFrame, WsConnectionState } from '../link/kelvo_ws_client';

interface ReadChannels {
  channelOf(channelId: string): { readonly lastActiveTs: number } | undefined;
  markChannelRead(channelId: string): void;
}

/** Tells the server how far the member has read, and clears the chat's unread count. */
export class ReadMarker {
  readonly #channels: ReadChannels;
  readonly #sendFrame: SendFrame;
  /** How far the member has read in chats while no link could be had. */
  #unsent = new Map<string, number>();

  constructor(channels: ReadChannels, sendFrame: SendFrame) {
    this.#channels = channels;
    this.#sendFrame = sendFrame;
  }

  /** Everything in the chat is read. The count stays until the server can be told. */
  markRead(channelId: string): void {
    // The device's clock may be behind the server's.
    void this.#send(channelId, Math.max(nowMs(), this.#lastActiveTs(channelId)));
  }

  handleConnectionState(state: WsConnectionState): void {
    if (state !== 'connected') return;
    for (const [channelId, lastReadTs] of this.#unsent) void this.#send(channelId, lastReadTs);
  }

  clearOnLogout(): void {
    this.#unsent = new Map();
  }

  async #send(channelId: string, lastReadTs: number): Promise<void> {
    const unsent = this.#unsent;
    unsent.delete(channelId);
    const frame = clientReadMarkEnvelope({ ts: nowMs(), channelId, lastReadTs });
    if (await this.#sendFrame(frame)) this.#channels.markChannelRead(channelId);
    else unsent.set(channelId, Math.max(lastReadTs, unsent.get(channelId) ?? 0));
  }

  #lastActiveTs(channelId: string): number {
    return this.#channels.channelOf(channelId)?.lastActiveTs ?? 0;
  }
}
