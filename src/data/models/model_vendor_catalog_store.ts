import { ChangeNotifier } from '../../core/notifier';
import { asMap, asText } from '../../core/wire_json';
import type { FileStore } from '../../platform/file_store';
import { catalogToJson, ModelVendorCatalog } from '../../protocol/model_vendor';
import type { ModelVendorFetchResult } from '../api/model_api';

/** `failed`: the first load ended without a catalogue. */
export type ModelVendorCatalogPhase = 'idle' | 'pending' | 'ready' | 'failed';

interface ModelVendorCatalogSetup {
  /** Gives nothing while the catalogue is the one that the tag names. */
  fetch: (etag?: string) => Promise<ModelVendorFetchResult | undefined>;
  files: Pick<FileStore, 'read' | 'create'>;
  now: () => number;
}

const cacheFile = 'model_vendor_catalog.json';
const graceTime = 200;
const retryPause = 30_000;

/**
 * Names and logos of those who make models. The device keeps them, so that they show without the network, and the
 * server sends them again only when they have changed. Tells of the first catalogue, or that there is none; a later
 * one shows in views that come after it.
 */
export class ModelVendorCatalogStore extends ChangeNotifier {
  readonly #setup: ModelVendorCatalogSetup;
  #phase: ModelVendorCatalogPhase = 'idle';
  #catalog: ModelVendorCatalog | undefined;
  #etag: string | undefined;
  #arrivedLate = false;
  #pendingSince = 0;
  #startedAt = 0;
  #running: Promise<void> | undefined;

  constructor(setup: ModelVendorCatalogSetup) {
    super();
    this.#setup = setup;
  }

  get phase(): ModelVendorCatalogPhase {
    return this.#phase;
  }

  get catalog(): ModelVendorCatalog | undefined {
    return this.#catalog;
  }

  /** The first catalogue took so long that its logos should fade in. */
  get arrivedLate(): boolean {
    return this.#arrivedLate;
  }

  /** Asks the server whether there is another catalogue. Never fails. */
  start(): Promise<void> {
    this.#running ??= this.#run().finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  /** For views that miss their logos. */
  retryIfFailed(): void {
    const hasPaused = this.#setup.now() - this.#startedAt >= retryPause;
    if (this.#phase === 'failed' && !this.#running && hasPaused) void this.start();
  }

  async #run(): Promise<void> {
    this.#startedAt = this.#setup.now();
    if (this.#phase === 'idle') {
      this.#phase = 'pending';
      this.#pendingSince = this.#startedAt;
    }
    if (!this.#catalog) await this.#readCache();
    try {
      const result = await this.#setup.fetch(this.#catalog && this.#etag);
      if (result) {
        this.#etag = result.etag;
        this.#arrive(result.catalog);
        await this.#writeCache(result);
      }
    } catch (error) {
      console.debug('[models] no catalogue of vendors', error);
    }
    if (!this.#catalog) this.#settle('failed');
  }

  #arrive(catalog: ModelVendorCatalog): void {
    this.#catalog = catalog;
    this.#settle('ready');
  }

  #settle(phase: 'ready' | 'failed'): void {
    const isFirst = this.#phase === 'pending';
    this.#phase = phase;
    if (!isFirst) return;
    this.#arrivedLate = this.#setup.now() - this.#pendingSince > graceTime;
    this.notify();
  }

  async #readCache(): Promise<void> {
    try {
      const file = await this.#setup.files.read(cacheFile);
      const stored = file && asMap(JSON.parse(await file.text()));
      const catalog = ModelVendorCatalog.fromJson(stored?.catalog);
      if (catalog.version === '') return;
      this.#etag = asText(stored?.etag);
      this.#arrive(catalog);
    } catch (error) {
      console.debug('[models] the stored catalogue cannot be read', error);
    }
  }

  async #writeCache({ etag, catalog }: ModelVendorFetchResult): Promise<void> {
    try {
      const file = await this.#setup.files.create(cacheFile);
      await file.write(JSON.stringify({ etag, catalog: catalogToJson(catalog) }));
      await file.close();
    } catch (error) {
      console.debug('[models] the catalogue cannot be stored', error);
    }
  }
}
