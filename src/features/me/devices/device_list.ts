import { ChangeNotifier } from '../../../core/notifier';
import { answerOnce, answerOrRead } from '../../../data/answer_once';
import type { OwnReads } from '../../../data/link/steady_reads';
import type { DeviceView } from '../../../protocol/device';

interface DevicePage {
  readonly items: readonly DeviceView[];
  readonly nextCursor: string | undefined;
}

export interface DeviceClient {
  pageDevices(page?: { cursor?: string; limit?: number }): Promise<DevicePage>;
  deleteDevice(deviceId: string): Promise<void>;
  renameDevice(deviceId: string, deviceName: string): Promise<DeviceView>;
}

const mostAtOnce = 200;

/** Online ones first, and in both parts those that were seen last. */
function sorted(devices: readonly DeviceView[]): readonly DeviceView[] {
  return devices.toSorted(
    (a, b) => Number(b.online) - Number(a.online) || b.lastSeenAt - a.lastSeenAt,
  );
}

/**
 * The devices on the page, in the order in which they are shown. A row that is there keeps its place while the list
 * is read again; one that goes stays until it has left the screen.
 */
export class DeviceList extends ChangeNotifier {
  readonly #client: DeviceClient;
  readonly #reads: OwnReads;
  phase: 'loading' | 'ready' | 'failed' = 'loading';
  devices: readonly DeviceView[] = [];
  loadingMore = false;
  /** The last row is going, and the whole block with it. */
  emptying = false;
  readonly #leaving = new Set<string>();
  readonly #born = new Set<string>();
  readonly #deleting = new Set<string>();
  #nextCursor: string | undefined;
  /** Rises with every change of the list: an answer that was asked for before may not know of it. */
  #changes = 0;
  #disposed = false;

  constructor(client: DeviceClient, reads: OwnReads) {
    super();
    this.#client = client;
    this.#reads = reads;
  }

  get hasMore(): boolean {
    return this.#nextCursor !== undefined;
  }

  /** Without those that are on their way out. */
  get count(): number {
    return this.emptying ? 0 : this.devices.length - this.#leaving.size;
  }

  isLeaving(deviceId: string): boolean {
    return this.#leaving.has(deviceId);
  }

  /** The row comes in while the list is on screen. */
  isBorn(deviceId: string): boolean {
    return this.#born.has(deviceId);
  }

  isDeleting(deviceId: string): boolean {
    return this.#deleting.has(deviceId);
  }

  /** The first page, also after a failure. Never fails. */
  load(): Promise<void> {
    return this.#reads.readFor(this, () => this.#loadFirst());
  }

  /** Answers false when the next page did not come. */
  async more(): Promise<boolean> {
    if (this.loadingMore || this.#nextCursor === undefined) return true;
    this.loadingMore = true;
    this.notify();
    const page = await this.#client
      .pageDevices({ cursor: this.#nextCursor })
      .catch(() => undefined);
    if (this.#disposed) return true;
    this.loadingMore = false;
    if (page) this.#append(page);
    this.notify();
    return page !== undefined;
  }

  /** The row has left the screen. Answers false when the rows that should take its place did not come. */
  async rowGone(deviceId: string): Promise<boolean> {
    if (!this.#leaving.delete(deviceId)) return true;
    this.#born.delete(deviceId);
    this.devices = this.devices.filter((device) => device.deviceId !== deviceId);
    this.notify();
    while (this.devices.length === 0 && this.hasMore && !this.loadingMore && !this.#disposed) {
      if (!(await this.more())) return false;
    }
    return true;
  }

  /** The whole block has left the screen. */
  emptied(): void {
    if (!this.emptying) return;
    this.emptying = false;
    this.devices = [];
    this.#leaving.clear();
    this.#born.clear();
    this.notify();
  }

  /** Reads again what is shown. Never fails. */
  reload(): Promise<void> {
    return this.#reads.readFor(this, () => this.#readAgain());
  }

  /** Fails with the server's error. */
  async rename(deviceId: string, name: string): Promise<void> {
    const renamed = await this.#changing(
      answerOrRead(
        this.#client.renameDevice(deviceId, name),
        () => this.#readDevice(deviceId),
        ({ deviceName }) => deviceName === name,
      ),
    );
    this.#changes += 1;
    if (renamed.deviceId !== deviceId) return;
    this.devices = this.devices.map((device) => (device.deviceId === deviceId ? renamed : device));
    this.notify();
  }

  /** Fails with the server's error; the row is still there then. */
  async delete(deviceId: string): Promise<void> {
    this.#deleting.add(deviceId);
    this.notify();
    try {
      const deleting = this.#client.deleteDevice(deviceId);
      const isThere = async () => (await this.#readDevice(deviceId)) !== undefined;
      await this.#changing(answerOnce(deleting, isThere));
      this.#changes += 1;
      if (!this.hasMore && this.count === 1) this.emptying = true;
      else this.#leaving.add(deviceId);
    } finally {
      this.#deleting.delete(deviceId);
      this.notify();
    }
  }

  override dispose(): void {
    this.#disposed = true;
    this.#reads.stopTrying(this);
    super.dispose();
  }

  /** Fails when it may be further down. */
  async #readDevice(wanted: string): Promise<DeviceView | undefined> {
    const { items, nextCursor } = await this.#client.pageDevices({ limit: mostAtOnce });
    const device = items.find(({ deviceId }) => deviceId === wanted);
    if (!device && nextCursor !== undefined) throw new Error('not on the first page');
    return device;
  }

  /** Where it fails, the rows are to show what the server knows. */
  async #changing<T>(change: Promise<T>): Promise<T> {
    try {
      return await change;
    } catch (error) {
      void this.reload();
      throw error;
    }
  }

  async #loadFirst(): Promise<void> {
    try {
      const page = await this.#client.pageDevices();
      this.devices = sorted(page.items);
      this.#nextCursor = page.nextCursor;
      this.phase = 'ready';
    } catch (error) {
      if (this.#disposed) return;
      this.phase = 'failed';
      throw error;
    } finally {
      this.notify();
    }
  }

  async #readAgain(): Promise<void> {
    if (this.#disposed) return;
    const limit = this.hasMore
      ? Math.min(mostAtOnce, Math.max(1, this.devices.length))
      : mostAtOnce;
    const changes = this.#changes;
    const page = await this.#client.pageDevices({ limit });
    if (this.#disposed || this.phase !== 'ready' || this.emptying) return;
    if (changes !== this.#changes) return this.#readAgain();
    this.#merge(page);
    this.notify();
  }

  #append({ items, nextCursor }: DevicePage): void {
    this.#changes += 1;
    const known = new Set(this.devices.map(({ deviceId }) => deviceId));
    const added = items.filter(({ deviceId }) => !known.has(deviceId));
    const wasEmpty = this.devices.length === 0;
    this.devices = sorted([...this.devices, ...added]);
    this.#nextCursor = nextCursor;
    if (!wasEmpty) return;
    for (const { deviceId } of added) this.#born.add(deviceId);
    this.emptying = added.length === 0 && nextCursor === undefined;
  }

  #merge({ items, nextCursor }: DevicePage): void {
    const fresh = new Map(items.map((device) => [device.deviceId, device]));
    const merged = this.devices.map((device) => {
      const { deviceId } = device;
      const now = fresh.get(deviceId);
      if (now) this.#leaving.delete(deviceId);
      else if (!this.#deleting.has(deviceId)) this.#leaving.add(deviceId);
      return now ?? device;
    });
    for (const [index, device] of items.entries()) {
      if (merged.some(({ deviceId }) => deviceId === device.deviceId)) continue;
      const before = items[index - 1]?.deviceId;
      merged.splice(merged.findIndex(({ deviceId }) => deviceId === before) + 1, 0, device);
      this.#born.add(device.deviceId);
    }
    this.devices = merged;
    this.#nextCursor = nextCursor;
  }
}
