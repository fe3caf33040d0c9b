import type { LateAnswer } from '../../core/late_answers';
import type { ChannelBatch } from '../../protocol/channel';
import type { ChannelRepository } from './channel_repository';
import type { ListedChannel } from './channel_rows';

export interface ChannelBatchClient {
  fetchChannelBatch(memberId: string, channelIds: readonly string[]): Promise<ChannelBatch>;
}

interface RowBatchesSetup {
  client: ChannelBatchClient;
  reads: { read(read: () => Promise<unknown>): Promise<void> };
  repository: ChannelRepository;
  currentMemberId: () => string | undefined;
  /** Rises when what is on its way counts no more. */
  generation: () => number;
}

/** Why a row is read; of several reasons the highest counts. */
enum Reason {
  /** Its listed copy is incomplete; when the server has none, the row goes. */
  refresh,
  /** Its listed copy is outdated. */
  outdated,
  /** A live event named it: a new row has its place at the top. */
  head,
  /** It must be listed, wherever the window is. */
  ensure,
}

const delay = 50;
const batchSize = 50;

/** Reads single rows, those of a moment together. */
export class RowBatches {
  readonly #setup: RowBatchesSetup;
  #wanted = new Map<string, Reason>();
  /** Wanted at the head since the list was read, and not gone again: a late try brings only these. */
  readonly #heads = new Set<string>();
  #waiters: (() => void)[] = [];
  #timer?: ReturnType<typeof setTimeout>;

  constructor(setup: RowBatchesSetup) {
    this.#setup = setup;
  }

  want(channelId: string, head: boolean): void {
    if (head) this.#heads.add(channelId);
    this.#add([channelId], head ? Reason.head : Reason.outdated);
  }

  refresh(channelIds: readonly string[]): void {
    this.#add(channelIds, Reason.refresh);
  }

  forget(channelId: string): void {
    this.#wanted.delete(channelId);
    this.#heads.delete(channelId);
  }

  /** The list is read anew and brings what belongs to its head. */
  forgetHeads(): void {
    this.#heads.clear();
  }

  /** Resolves after the batch; one that a sign-out cuts off never does. */
  async ensure(channelIds: readonly string[]): Promise<void> {
    const ids = channelIds.filter((id) => id !== '');
    if (ids.length === 0) return;
    this.#add(ids, Reason.ensure);
    await new Promise<void>((resolve) => this.#waiters.push(resolve));
  }

  clear(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#wanted.clear();
    this.#heads.clear();
    this.#waiters = [];
  }

  #add(channelIds: readonly string[], reason: Reason): void {
    for (const id of channelIds) {
      this.#wanted.set(id, Math.max(reason, this.#wanted.get(id) ?? reason));
    }
    this.#timer ??= setTimeout(() => void this.#flush(), delay);
  }

  async #flush(): Promise<void> {
    const wanted = this.#wanted;
    const waiters = this.#waiters;
    this.#timer = undefined;
    this.#wanted = new Map();
    this.#waiters = [];
    // Nobody waits for more than the first try.
    await this.#setup.reads.read(() => this.#read(wanted));
    for (const resolve of waiters) resolve();
  }

  async #read(wanted: ReadonlyMap<string, Reason>): Promise<void> {
    const { client, currentMemberId, generation, repository } = this.#setup;
    const memberId = currentMemberId();
    if (!memberId) return;
    const begun = generation();
    const ids = [...wanted.keys()];
    for (let at = 0; at < ids.length; at += batchSize) {
      const batch = await repository.late.ask(
        client.fetchChannelBatch(memberId, ids.slice(at, at + batchSize)),
      );
      if (generation() !== begun) return;
      this.#apply(batch, wanted);
    }
  }

  #apply(
    { answer: { channels, missing }, since }: LateAnswer<ChannelBatch, ListedChannel>,
    wanted: ReadonlyMap<string, Reason>,
  ): void {
    const { repository } = this.#setup;
    const listed = channels.filter((row) => repository.channelOf(row.id));
    const unlisted = (reason: Reason) =>
      channels.filter((row) => wanted.get(row.id) === reason && !listed.includes(row));
    const heads = unlisted(Reason.head).filter((row) => this.#heads.has(row.id));
    const ensured = unlisted(Reason.ensure);
    repository.addRows(heads, { head: true, since });
    repository.addRows([...listed, ...ensured], { since });
    for (const id of missing) {
      if (wanted.get(id) === Reason.refresh && !since.has(id)) repository.applyLeft(id);
    }
  }
}
