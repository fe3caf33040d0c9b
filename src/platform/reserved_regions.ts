import { SystemReservedRegions } from '../core/duo_strip_regions';
import { type Unsubscribe, ValueNotifier } from '../core/notifier';
import { sameValue } from '../core/same_value';
import { asMap } from '../core/wire_json';
import type { HostBridge } from './host_bridge';

const channel = 'kelvo_mobile/reserved_regions';

/** What a host app tells of the parts of the window that the system keeps for itself; browsers tell nothing. */
export class HostReservedRegions {
  readonly report = new ValueNotifier<SystemReservedRegions | undefined>(undefined, sameValue);
  /** The first answer is still awaited. */
  readonly pending = new ValueNotifier(true);
  readonly #host: HostBridge;
  readonly #stop: Unsubscribe;

  constructor(host: HostBridge) {
    this.#host = host;
    this.#stop = host.listen(channel, (method, report) => {
      if (method === 'changed') this.#take(report);
    });
    void this.refresh().then(() => {
      this.pending.value = false;
    });
  }

  /** Asks the host anew. */
  async refresh(): Promise<void> {
    this.#take(await this.#host.call(channel, 'report'));
  }

  dispose(): void {
    this.#stop();
    this.report.dispose();
    this.pending.dispose();
  }

  #take(report: unknown): void {
    if (asMap(report)) this.report.value = SystemReservedRegions.fromJson(report);
  }
}
