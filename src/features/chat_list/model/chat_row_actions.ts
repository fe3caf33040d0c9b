import type { RowChange } from '../../../core/late_answers';
import { answerOnce } from '../../../data/answer_once';
import { endsAbove } from '../../../data/channels/channel_order';
import type { ChannelRepository } from '../../../data/channels/channel_repository';
import type { ListedChannel } from '../../../data/channels/channel_rows';
import type { ChannelWindowClient } from '../../../data/channels/channel_window';
import { withPin } from '../../../data/channels/row_merges';
import type { ChannelSummary } from '../../../protocol/channel';

export interface ChatRowClient
  extends Pick<ChannelWindowClient, 'fetchChannelBatch' | 'fetchChannelPage'> {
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
  isSaved: (now: ChannelSummary) => boolean;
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
    const call = client.hideChannel(channelId, me);
    const hiding = answerOnce(call, () => this.#isListed(channelId, me));
    const { answer: hidden, since } = await channels.late.ask(succeeds(hiding));
    if (hidden && myId() === me) channels.applyHidden(channelId, since);
    return hidden;
  }

  async toggleMute(channelId: string): Promise<boolean> {
    const { channels, client } = this.#setup;
    const row = channels.channelOf(channelId);
    if (!row) return false;
    const muted = !row.muted;
    channels.setMutedLocal(channelId, muted);
    return this.#save(row, {
      save: () => client.muteChannel(channelId, muted),
      isSaved: (now) => now.muted === muted,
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
    return this.#save(row, {
      save: () => client.pinChannel({ channelId, userId: me, pinned }),
      isSaved: (now) => now.pinned === pinned,
      change: (late) => late && withPin(late, pinned, pinnedAt),
      // With its old time, so that the row returns to its place among the pinned ones.
      takeBack: () => channels.setPinnedLocal(channelId, row.pinned, row.pinnedAt),
    });
  }

  /** What shows already is taken back when the server refuses. */
  async #save(row: ChannelSummary, { save, isSaved, change, takeBack }: Saving): Promise<boolean> {
    const { channels, client, myId } = this.#setup;
    const { id } = row;
    const me = myId();
    const saveOnce = () =>
      answerOnce(save(), async () => {
        const { channels: rows } = await client.fetchChannelBatch(me ?? '', [id]);
        return !rows.some(isSaved);
      });
    const saving = this.#saved.get(id)?.then(() => (myId() === me ? saveOnce() : undefined));
    const saved = succeeds(channels.late.noteWhile(saving ?? saveOnce(), id, change));
    this.#saved.set(id, saved);
    const { answer, since } = await channels.late.ask(saved);
    // What the live link told meanwhile holds.
    const told = since.rowOf(id, { ...row, turn: 0 });
    const done = answer || (told !== undefined && isSaved(told));
    if (myId() !== me) return done;
    if (!done && !since.has(id)) takeBack();
    // Only the answer may have been lost, and another device may have changed it since.
    channels.refreshSaved(id);
    return done;
  }

  /** Whether the server's list still holds it, as far down as its place. */
  async #isListed(channelId: string, memberId: string): Promise<boolean> {
    const { channels, client } = this.#setup;
    // It is gone as soon as the live link tells so.
    const row = channels.channelOf(channelId);
    let cursor: string | undefined;
    while (row) {
      const page = await client.fetchChannelPage({ memberId, cursor });
      if (page.channels.some(({ id }) => id === channelId)) return true;
      cursor = page.nextCursor;
      if (cursor === undefined || !endsAbove(page.channels, row)) break;
    }
    return false;
  }
}

function succeeds(call: Promise<unknown>): Promise<boolean> {
  return call.then(
    () => true,
    () => false,
  );
}
