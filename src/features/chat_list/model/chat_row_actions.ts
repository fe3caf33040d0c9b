import type { ChannelRepository } from '../../../data/channels/channel_repository';
import { withPin } from '../../../data/channels/row_merges';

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
    const { answer: hidden, since } = await channels.late.ask(
      succeeds(client.hideChannel(channelId, me)),
    );
    // A message may have brought the chat back meanwhile: then the live link tells how it ended.
    if (hidden && myId() === me && !since.has(channelId)) channels.removeChannelLocal(channelId);
    return hidden;
  }

  /** Shows at once, and is taken back when the server refuses. */
  async toggleMute(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    const row = channels.channelOf(channelId);
    if (!row) return false;
    const muted = !row.muted;
    channels.setMutedLocal(channelId, muted);
    const saving = client.muteChannel(channelId, muted);
    const done = await succeeds(
      channels.late.noteWhile(saving, channelId, (late) => late && { ...late, muted }),
    );
    if (!done && myId() === me) {
      channels.setMutedLocal(channelId, row.muted);
      // The server may have done it all the same, and only its answer was lost.
      channels.refreshBoundRow(channelId);
    }
    return done;
  }

  async togglePin(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    const row = channels.channelOf(channelId);
    if (!row || me === undefined) return false;
    const pinned = !row.pinned;
    channels.setPinnedLocal(channelId, pinned);
    const { pinnedAt } = channels.channelOf(channelId) ?? row;
    const saving = client.pinChannel({ channelId, userId: me, pinned });
    const done = await succeeds(
      channels.late.noteWhile(saving, channelId, (late) => late && withPin(late, pinned, pinnedAt)),
    );
    if (!done && myId() === me) {
      // With its old time, so that the row returns to its place among the pinned ones.
      channels.setPinnedLocal(channelId, row.pinned, row.pinnedAt);
      channels.refreshBoundRow(channelId);
    }
    return done;
  }
}

function succeeds(call: Promise<unknown>): Promise<boolean> {
  return call.then(
    () => true,
    () => false,
  );
}
