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
  /** When the server was last heard, in epoch milliseconds. */
  readonly heardAt: number;
  readonly sendJson: SendFrame;
}

interface Mark {
  readonly lastReadTs: number;
  /** None while no link could be had. */
  readonly sentAt?: number;
}

/** Tells the server how far the member has read, and clears the chat's unread count. */
export class ReadMarker {
  readonly #channels: ReadChannels;
  readonly #link: ReadLink;
  /** How far the member has read, by chat, while the server may not know of it. */
  #marks = new Map<string, Mark>();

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
    const { heardAt } = this.#link;
    for (const [channelId, { lastReadTs, sentAt = heardAt }] of this.#marks) {
      // The line may have been dead before anybody could tell.
      if (sentAt >= heardAt) void this.#send(channelId, lastReadTs);
      else this.#marks.delete(channelId);
    }
  }

  clearOnLogout(): void {
    this.#marks = new Map();
  }

  async #send(channelId: string, lastReadTs: number): Promise<void> {
    const marks = this.#marks;
    marks.delete(channelId);
    const frame = clientReadMarkEnvelope({ ts: nowMs(), channelId, lastReadTs });
    const wentOut = await this.#link.sendJson(frame);
    if (lastReadTs >= (marks.get(channelId)?.lastReadTs ?? 0)) {
      marks.set(channelId, { lastReadTs, sentAt: wentOut ? nowMs() : undefined });
    }
    if (wentOut && lastReadTs >= this.#lastActiveTs(channelId)) {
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
