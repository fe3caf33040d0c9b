import type { FileStore } from '../../platform/file_store';
import type { TabClaims } from '../../platform/tab_claims';
import { parseManifest, type ShareBatch } from './share_batch';

const root = 'share_inbox';
/** A batch that is not complete after this time never will be. */
const arrivalTime = 600_000;

interface ShareFoldersSetup {
  files: FileStore;
  tabs: TabClaims;
  now: () => number;
}

/**
 * Keeps what was shared among the app's files until it is sent or thrown away. Beside the folder of a batch lies its
 * manifest, whose ending tells how far it is: `.part` while the files arrive, `.json` while it waits, `.sent` while it
 * becomes messages, `.kept` once these are on the device themselves. A batch belongs to the tab that took it.
 * `public/share_target.js` puts batches here, too.
 */
export class ShareFolders {
  readonly #setup: ShareFoldersSetup;

  constructor(setup: ShareFoldersSetup) {
    this.#setup = setup;
  }

  /** Keeps a new batch; `files` are by their paths in the manifest. */
  async add(manifest: string, files: AsyncIterable<readonly [string, Blob]>): Promise<void> {
    const { files: store, now } = this.#setup;
    const dir = `${root}/${now()}-${crypto.randomUUID()}`;
    await this.#write(`${dir}.part`, '');
    for await (const [path, file] of files) await this.#write(`${dir}/${path}`, file);
    await this.#write(`${dir}.part`, manifest);
    await store.move(`${dir}.part`, `${dir}.json`);
  }

  /** Takes the batches that wait and that no tab has, the oldest first. Broken ones are deleted. */
  async takeWaiting(): Promise<readonly ShareBatch[]> {
    const taken: ShareBatch[] = [];
    for (const dir of await this.#claim('.json')) {
      const batch = await this.#read(dir);
      if (batch) taken.push(batch);
      else await this.delete(dir);
    }
    return taken.sort((a, b) => a.createdAt - b.createdAt);
  }

  async markSent(dir: string): Promise<void> {
    await this.#setup.files.move(`${dir}.json`, `${dir}.sent`);
  }

  async markKept(dir: string): Promise<void> {
    await this.#setup.files.move(`${dir}.sent`, `${dir}.kept`);
  }

  async markWaiting(dir: string): Promise<void> {
    await this.#setup.files.move(`${dir}.sent`, `${dir}.json`);
  }

  async delete(dir: string): Promise<void> {
    const { files, tabs } = this.#setup;
    // If this is interrupted, the batch counts as one that has never arrived as a whole.
    for (const ending of ['.json', '.sent', '.kept']) {
      await files.move(dir + ending, `${dir}.part`).catch(() => {});
    }
    try {
      await files.delete(dir);
      await files.delete(`${dir}.part`);
    } catch (error) {
      console.warn('[share-in]', error);
    }
    tabs.release(dir);
  }

  /** Deletes what an earlier run of the app was sending when it ended; true when some of it is lost. */
  async sweepSent(): Promise<boolean> {
    const lost = await this.#claim('.sent');
    for (const dir of [...lost, ...(await this.#claim('.kept'))]) await this.delete(dir);
    return lost.length > 0;
  }

  /** Deletes what has never arrived as a whole. */
  async sweepParts(): Promise<void> {
    const oldest = this.#setup.now() - arrivalTime;
    for (const dir of await this.#dirsWith('.part')) {
      const beganAt = Number.parseInt(dir.slice(root.length + 1), 10);
      if (beganAt <= oldest) await this.delete(dir);
    }
  }

  async #claim(ending: string): Promise<readonly string[]> {
    const claimed: string[] = [];
    for (const dir of await this.#dirsWith(ending)) {
      if (await this.#setup.tabs.claim(dir)) claimed.push(dir);
    }
    // What another tab has just let go of may be gone.
    const still = await this.#dirsWith(ending);
    for (const dir of claimed) if (!still.includes(dir)) this.#setup.tabs.release(dir);
    return claimed.filter((dir) => still.includes(dir));
  }

  async #dirsWith(ending: string): Promise<readonly string[]> {
    const names = await this.#setup.files.list(root);
    return names
      .filter((name) => name.endsWith(ending))
      .map((name) => `${root}/${name.slice(0, -ending.length)}`);
  }

  async #read(dir: string): Promise<ShareBatch | undefined> {
    const { files } = this.#setup;
    const manifest = await files.read(`${dir}.json`);
    if (!manifest) return undefined;
    return parseManifest(dir, await manifest.text(), (path) => files.read(`${dir}/${path}`));
  }

  async #write(path: string, content: Blob | string): Promise<void> {
    const writer = await this.#setup.files.create(path);
    try {
      await writer.write(content);
    } catch (error) {
      await writer.abort().catch(() => {});
      throw error;
    }
    await writer.close();
  }
}
