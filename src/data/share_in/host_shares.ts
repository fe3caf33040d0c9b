import type { Unsubscribe } from '../../core/notifier';
import { asMap, asMapList, asText } from '../../core/wire_json';
import type { HostBridge } from '../../platform/host_bridge';
import { pathsOf } from './share_batch';
import type { ShareFolders } from './share_folders';

const channel = 'kelvo_mobile/share_inbox';

/**
 * Takes over what a host app was given by other apps. The host keeps each batch in a folder of its own, of which it
 * hands over the manifest at once, and each file as a `Blob` when it is asked to `readFile`; it may delete the folder
 * after `release`.
 */
export class HostShares {
  readonly #host: HostBridge;
  readonly #folders: Pick<ShareFolders, 'add'>;
  /** The host has handed over again what the app's last run did not get to. */
  #restored = false;

  constructor(host: HostBridge, folders: Pick<ShareFolders, 'add'>) {
    this.#host = host;
    this.#folders = folders;
  }

  listen(onPending: () => void): Unsubscribe {
    return this.#host.listen(channel, (method) => {
      if (method === 'pendingChanged') onPending();
    });
  }

  /** Does nothing without a host, or when it fails: then the next call gets everything. */
  async fetch(): Promise<void> {
    let answer: unknown;
    try {
      const args = { restore: !this.#restored };
      answer = await this.#host.callOrThrow(channel, 'takePending', args);
    } catch {
      return;
    }
    this.#restored = true;
    for (const batch of asMapList(asMap(answer)?.batches) ?? []) {
      const dir = asText(batch.dir);
      if (dir === undefined) continue;
      const manifest = asText(batch.manifest) ?? '';
      await this.#folders.add(manifest, this.#filesOf(dir, manifest));
      await this.#host.call(channel, 'release', { dir });
    }
  }

  /** What the host cannot read is left out, and shows as unreadable. */
  async *#filesOf(dir: string, manifest: string): AsyncGenerator<readonly [string, Blob]> {
    for (const path of pathsOf(manifest)) {
      const file = await this.#host.call(channel, 'readFile', { dir, path });
      if (file instanceof Blob) yield [path, file];
    }
  }
}
