import type { RowChange } from '../../../core/late_answers';
import type { ChannelRepository } from '../../../data/channels/channel_repository';
import type { ListedChannel } from '../../../data/channels/channel_rows';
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

interface Saving {
  save: () => Promise<void>;
  /** For answers that are on their way. */
  change: RowChange<ListedChannel>;
  takeBack: () => void;
}

/** What the member does to a conversation in the list. Each answers whether the server agreed. */
export class ChatRowActions {
  readonly #setup: ChatRowActionsSetup;
  /** By channel, the end of its last call: the next one waits for it, that the server hears the last wish last. */
  readonly #saved = new Map<string, Promise<boolean>>();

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
    if (hidden && myId() === me) channels.applyHidden(channelId, since);
    return hidden;
  }

  async toggleMute(channelId: string): Promise<boolean> {
    const { channels, client } = this.#setup;
    const row = channels.channelOf(channelId);
    if (!row) return false;
    const muted = !row.muted;
    channels.setMutedLocal(channelId, muted);
    return this.#save(channelId, {
      save: () => client.muteChannel(channelId, muted),
      change: (late) => late && { ...late, muted },
      takeBack: () => channels.setMutedLocal(channelId, row.muted),
    });
  }

  async togglePin(channelId: string): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const me = myId();
    const row = channels.channelOf(channelId);
    if (!row || me === undefined) return false;
    const pinned = !row.pinned;
    channels.setPinnedLocal(channelId, pinned);
    const { pinnedAt } = channels.channelOf(channelId) ?? row;
    return this.#save(channelId, {
      save: () => client.pinChannel({ channelId, userId: me, pinned }),
      change: (late) => late && withPin(late, pinned, pinnedAt),
      // With its old time, so that the row returns to its place among the pinned ones.
      takeBack: () => channels.setPinnedLocal(channelId, row.pinned, row.pinnedAt),
    });
  }

  /** What shows already is taken back when the server refuses. */
  async #save(channelId: string, { save, change, takeBack }: Saving): Promise<boolean> {
    const { channels, myId } = this.#setup;
    const me = myId();
    const saving = this.#saved.get(channelId)?.then(() => (myId() === me ? save() : undefined));
    const saved = succeeds(channels.late.noteWhile(saving ?? save(), channelId, change));
    this.#saved.set(channelId, saved);
    const { answer: done, since } = await channels.late.ask(saved);
    if (myId() !== me) return done;
    // What the live link told meanwhile holds.
    if (!done && !since.has(channelId)) takeBack();
    // Only the answer may have been lost, and another device may have changed it since.
    channels.refreshSaved(channelId);
    return done;
  }
}

function succeeds(call: Promise<unknown>): Promise<boolean> {
  return call.then(
    () => true,
    () => false,
  );
}
