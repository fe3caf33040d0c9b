import type { ChannelRepository } from '../../../data/channels/channel_repository';

export interface ChatRowClient {
  hideChannel(channelId: string, userId: string): Promise<void>;
  muteChannel(channelId: string, muted: boolean): Promise<void>;
  pinChannel(pin: { channelId: string; userId: string; pinned: boolean }): Promise<void>;
}

interface ChatRowActionsSetup {
  channels: ChannelRepository;
  client: ChatRowClient;
  myId: () => string | undefined;
}

/** What the member does to a conversation in the list. Each answers whether the server agreed. */
export class ChatRowActions {
  readonly #setup: ChatRowActionsSetup;

  constructor(setup: ChatRowActionsSetup) {
    this.#setup = setup;
  }

  /** The row stays until the server has agreed. */
  async hide(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    if (me === undefined) return false;
    const hidden = await succeeds(client.hideChannel(channelId, me));
    if (hidden && myId() === me) channels.removeChannelLocal(channelId);
    return hidden;
  }

  /** Shows at once, and is taken back when the server refuses. */
  async toggleMute(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    const row = channels.channelOf(channelId);
    if (!row) return false;
    channels.setMutedLocal(channelId, !row.muted);
    const done = await succeeds(client.muteChannel(channelId, !row.muted));
    if (!done && myId() === me) channels.setMutedLocal(channelId, row.muted);
    return done;
  }

  async togglePin(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    const row = channels.channelOf(channelId);
    if (!row || me === undefined) return false;
    const pinned = !row.pinned;
    channels.setPinnedLocal(channelId, pinned);
    const done = await succeeds(client.pinChannel({ channelId, userId: me, pinned }));
    // With its old time, so that the row returns to its place among the pinned ones.
    if (!done && myId() === me) channels.setPinnedLocal(channelId, row.pinned, row.pinnedAt);
    return done;
  }
}

function succeeds(call: Promise<void>): Promise<boolean> {
  return call.then(
    () => true,
    () => false,
  );
}
