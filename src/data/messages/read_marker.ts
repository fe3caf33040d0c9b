import { nowMs } from '../../core/time_stamp_util';
import { clientReadMarkEnvelope } from '../../protocol/client_frames';
import type { SendFrame, WsConnectionState } from '../link/kelvo_ws_client';

interface ReadChannels {
  channelOf(channelId: string): { readonly lastActiveTs: number } | undefined;
  markChannelRead(channelId: string): void;
}

interface ReadLink {
  /** It stands. */
  readonly isHeard: boolean;
  readonly sendJson: SendFrame;
}

/** Tells the server how far the member has read, and clears the chat's unread count. */
export class ReadMarker {
  readonly #channels: ReadChannels;
  readonly #link: ReadLink;
  /** How far the member has read in chats while no link could be had. */
  #unsent = new Map<string, number>();

  constructor(channels: ReadChannels, link: ReadLink) {
    this.#channels = channels;
    this.#link = link;
  }

  /** Everything in the chat is read, or all until then. The count stays until the server can be told. */
  markRead(channelId: string, until = this.#newestOf(channelId)): void {
    void this.#send(channelId, until);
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
    if (!(await this.#link.sendJson(frame))) {
      unsent.set(channelId, Math.max(lastReadTs, unsent.get(channelId) ?? 0));
    } else if (lastReadTs >= this.#lastActiveTs(channelId)) {
      this.#channels.markChannelRead(channelId);
    }
  }

  /** What comes while there is no link has not been read; while there is one, the clock here may be behind the server's. */
  #newestOf(channelId: string): number {
    return Math.max(this.#link.isHeard ? nowMs() : 0, this.#lastActiveTs(channelId));
  }

  #lastActiveTs(channelId: string): number {
    return this.#channels.channelOf(channelId)?.lastActiveTs ?? 0;
  }
}
