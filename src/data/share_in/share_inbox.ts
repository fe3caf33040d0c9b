import { type Unsubscribe, ValueNotifier } from '../../core/notifier';
import type { ShareBatch } from './share_batch';
import type { ShareFolders } from './share_folders';

interface ShareInboxSetup {
  folders: Pick<ShareFolders, 'takeWaiting' | 'sweepParts' | 'delete'>;
  /** Where a host app hands shares over. */
  host: { fetch(): Promise<void>; listen(onPending: () => void): Unsubscribe };
}

/** Holds what other apps have shared until the member has decided about it. Only the newest batch counts. */
export class ShareInbox {
  readonly pending = new ValueNotifier<ShareBatch | undefined>(undefined);
  readonly #setup: ShareInboxSetup;
  #last: Promise<void> | undefined;
  #unlisten: Unsubscribe | undefined;

  constructor(setup: ShareInboxSetup) {
    this.#setup = setup;
  }

  /** Resolves once what was there has been taken. */
  start(): Promise<void> {
    this.#unlisten ??= this.#setup.host.listen(() => void this.refresh());
    this.#last ??= this.refresh().then(() => this.#setup.folders.sweepParts().catch(warn));
    return this.#last;
  }

  /** Looks for new shares, after whoever is looking already. */
  refresh(): Promise<void> {
    const take = async () => this.#take().catch(warn);
    this.#last = this.#last ? this.#last.then(take) : take();
    return this.#last;
  }

  /** The caller takes the batch over, and its files with it. */
  detach(batch: ShareBatch): void {
    if (this.pending.value?.dir === batch.dir) this.pending.value = undefined;
  }

  /** The batch is done with. */
  async release(batch: ShareBatch): Promise<void> {
    this.detach(batch);
    await this.#setup.folders.delete(batch.dir);
  }

  /** Gives back a batch that was taken over; it goes when there is a newer one. */
  async reattach(batch: ShareBatch): Promise<void> {
    if (this.pending.value) await this.#setup.folders.delete(batch.dir);
    else this.pending.value = batch;
  }

  dispose(): void {
    this.#unlisten?.();
    this.pending.dispose();
  }

  async #take(): Promise<void> {
    const { host, folders } = this.#setup;
    await host.fetch().catch(warn);
    const taken = await folders.takeWaiting();
    const newest = taken.at(-1);
    if (!newest) return;
    const outdated = [this.pending.value, ...taken.slice(0, -1)];
    this.pending.value = newest;
    for (const batch of outdated) if (batch) await folders.delete(batch.dir);
  }
}

function warn(error: unknown): void {
  console.warn('[share-in]', error);
}
