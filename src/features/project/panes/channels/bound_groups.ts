import { ValueNotifier } from '../../../../core/notifier';
import type { ChannelBatch, ChannelSummary } from '../../../../protocol/channel';

/** `hidden`: the member is not in it. `failed`: it could not be read, but may be when it is asked for again. */
export type BoundGroup = ChannelSummary | 'hidden' | 'failed';

const mostAtOnce = 50;

/** What the member may know of the groups of a project, each read once. An answer of some kind comes for every one. */
export class BoundGroups extends ValueNotifier<ReadonlyMap<string, BoundGroup>> {
  readonly #fetch: (ids: readonly string[]) => Promise<ChannelBatch>;
  readonly #inFlight = new Set<string>();
  #disposed = false;

  constructor(fetch: (ids: readonly string[]) => Promise<ChannelBatch>) {
    super(new Map());
    this.#fetch = fetch;
  }

  get isFetching(): boolean {
    return this.#inFlight.size > 0;
  }

  async want(ids: readonly string[]): Promise<void> {
    const wanted = ids.filter((id) => !this.#isKnown(id) && !this.#inFlight.has(id));
    for (const id of wanted) this.#inFlight.add(id);
    for (let from = 0; from < wanted.length && !this.#disposed; from += mostAtOnce) {
      await this.#read(wanted.slice(from, from + mostAtOnce));
    }
  }

  override dispose(): void {
    this.#disposed = true;
    super.dispose();
  }

  #isKnown(id: string): boolean {
    return (this.value.get(id) ?? 'failed') !== 'failed';
  }

  async #read(ids: readonly string[]): Promise<void> {
    const batch = await this.#fetch(ids).catch(() => undefined);
    const answers = new Map<string, BoundGroup>(ids.map((id) => [id, 'failed']));
    for (const id of batch?.missing ?? []) answers.set(id, 'hidden');
    for (const channel of batch?.channels ?? []) answers.set(channel.id, channel);
    for (const id of ids) this.#inFlight.delete(id);
    this.value = new Map([...this.value, ...answers]);
  }
}
