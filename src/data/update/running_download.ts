import type { AppUpdatePackage } from './app_update_package';

export interface DownloadProgress {
  readonly received: number;
  readonly total: number | undefined;
}

interface DownloadSetup {
  packages: Pick<AppUpdatePackage, 'download'>;
  now: () => number;
  /** Told at a calm pace. */
  onProgress: (progress: DownloadProgress) => void;
}

const progressPause = 250;

/** The download of a package, one at a time: a new one takes the place of the last. */
export class RunningDownload {
  readonly #setup: DownloadSetup;
  #cancel: AbortController | undefined;
  #progress: DownloadProgress = { received: 0, total: undefined };
  #progressAt = 0;
  #progressTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(setup: DownloadSetup) {
    this.#setup = setup;
  }

  /** Also that which has not been told yet. */
  get progress(): DownloadProgress {
    return this.#progress;
  }

  /**
   * Fetches the package and checks it: resolves with what the check says, and fails with what went wrong. After
   * `stop` it is of no account how it ends: undefined.
   */
  async run(
    { version, url }: { version: string; url: string },
    check: () => Promise<boolean>,
  ): Promise<boolean | undefined> {
    this.stop();
    const cancel = new AbortController();
    this.#cancel = cancel;
    this.#progressAt = 0;
    const isCurrent = () => this.#cancel === cancel;
    try {
      await this.#setup.packages.download({
        version,
        url,
        cancelled: cancel.signal,
        onProgress: (received, total) => {
          if (isCurrent()) this.#report({ received, total });
        },
      });
      const isWhole = await check();
      return isCurrent() ? isWhole : undefined;
    } catch (error) {
      if (isCurrent()) throw error;
      return undefined;
    } finally {
      if (isCurrent()) this.#end();
    }
  }

  stop(): void {
    this.#cancel?.abort();
    this.#end();
  }

  #end(): void {
    this.#cancel = undefined;
    clearTimeout(this.#progressTimer);
    this.#progressTimer = undefined;
  }

  #report(progress: DownloadProgress): void {
    this.#progress = progress;
    const wait = this.#progressAt + progressPause - this.#setup.now();
    if (wait <= 0) this.#tell();
    else this.#progressTimer ??= setTimeout(() => this.#tell(), wait);
  }

  #tell(): void {
    clearTimeout(this.#progressTimer);
    this.#progressTimer = undefined;
    this.#progressAt = this.#setup.now();
    this.#setup.onProgress(this.#progress);
  }
}
