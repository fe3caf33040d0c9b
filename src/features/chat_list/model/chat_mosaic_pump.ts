import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';

interface MosaicSource {
  wants(channelId: string, memberIds: readonly string[]): boolean;
  /** Never fails. */
  fetch(wanted: ReadonlyMap<string, readonly string[]>): Promise<void>;
}

interface ChatMosaicPumpSetup {
  directory: MosaicSource;
  /** The keys of all rows, in display order. */
  keys: () => readonly string[];
  rowOf: (key: string) => ChatRowVm | undefined;
}

const requestLimit = 50;

/** Has the members of group avatars read: for the rows on screen first, then for those around them. */
export class ChatMosaicPump {
  readonly #setup: ChatMosaicPumpSetup;
  readonly #visible = new Set<string>();
  #scheduled = false;
  #fetching = false;
  #disposed = false;

  constructor(setup: ChatMosaicPumpSetup) {
    this.#setup = setup;
  }

  rowShown(key: string): void {
    if (this.#visible.has(key)) return;
    this.#visible.add(key);
    this.poke();
  }

  rowHidden(key: string): void {
    this.#visible.delete(key);
  }

  /** Something changed: looks for missing members once the present work is done. */
  poke(): void {
    if (this.#scheduled || this.#disposed) return;
    this.#scheduled = true;
    queueMicrotask(() => {
      this.#scheduled = false;
      if (!this.#fetching && !this.#disposed) void this.#pass();
    });
  }

  dispose(): void {
    this.#disposed = true;
  }

  async #pass(): Promise<void> {
    const wanted = new Map<string, readonly string[]>();
    for (const key of this.#visible) this.#collect(key, wanted);
    if (wanted.size === 0) return;
    for (const key of this.#around()) this.#collect(key, wanted);
    this.#fetching = true;
    await this.#setup.directory.fetch(wanted);
    this.#fetching = false;
    this.poke();
  }

  #collect(key: string, wanted: Map<string, readonly string[]>): void {
    const row = wanted.size < requestLimit ? this.#setup.rowOf(key) : undefined;
    if (!row) return;
    const pending = row.mosaic.filter(({ kind }) => kind === 'pending');
    const ids = pending.map(({ memberId }) => memberId);
    if (this.#setup.directory.wants(row.channelId, ids)) wanted.set(row.channelId, ids);
  }

  /** As many rows below and above the visible ones as these are, the nearest first. */
  #around(): string[] {
    const keys = this.#setup.keys();
    const first = keys.findIndex((key) => this.#visible.has(key));
    const last = keys.findLastIndex((key) => this.#visible.has(key));
    if (first < 0) return [];
    return Array.from(this.#visible)
      .flatMap((_, i) => [keys[last + i + 1], keys[first - i - 1]])
      .filter((key) => key !== undefined);
  }
}
