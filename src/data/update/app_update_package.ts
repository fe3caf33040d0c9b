import { SilenceLimit } from '../../core/silence_limit';
import type { FileStore, FileWriter } from '../../platform/file_store';
import { compare } from './app_update_rule';
import type { AppUpdateFailure } from './app_update_state';

export class AppUpdateDownloadError extends Error {
  readonly failure: AppUpdateFailure;
  /** Bytes that the device lacks, as far as that is known. */
  readonly need: number;

  constructor(failure: AppUpdateFailure, need = 0) {
    super(`the download failed: ${failure}`);
    this.failure = failure;
    this.need = need;
  }
}

export class AppUpdateDownloadCancelled extends Error {}

export interface AppUpdateDownload {
  readonly version: string;
  readonly url: string;
  readonly cancelled: AbortSignal;
  readonly onProgress: (received: number, total: number | undefined) => void;
}

const folder = 'updates';
const ownName = /^kelvo-(\d+\.\d+\.\d+)\.(?:len|apk\.\d+)$/;
/** What has arrived is only safe in a finished file, so a package is kept in pieces of this size. */
const pieceSize = 4 * 1024 * 1024;
/** How long the server may send nothing. */
const longestSilence = 30_000;

/**
 * Keeps the packages of newer versions: the pieces `kelvo-1.2.3.apk.000000` and so on, and their length together in
 * `kelvo-1.2.3.len`. A download goes on from what is there, also after the app was closed.
 */
export class AppUpdatePackage {
  readonly #files: FileStore;
  readonly #current: string;

  /** `current` is the running version. */
  constructor(files: FileStore, current: string) {
    this.#files = files;
    this.#current = current;
  }

  /** The package, when all of it is here. */
  async complete(version: string): Promise<File | undefined> {
    const length = await this.#files.read(`${folder}/kelvo-${version}.len`);
    if (!length) return undefined;
    const apk = new File([...(await this.#pieces(version))], `kelvo-${version}.apk`, {
      type: 'application/vnd.android.package-archive',
    });
    return `${apk.size}` === (await length.text()) ? apk : undefined;
  }

  /** Fails with an `AppUpdateDownloadError` or with `AppUpdateDownloadCancelled`; what has arrived then stays. */
  async download(download: AppUpdateDownload): Promise<void> {
    const { version, cancelled } = download;
    const refused = (await this.#fetch(download)) === 'refused';
    if (!refused) return;
    // What is here does not go with what the server has.
    await this.delete(version);
    if (cancelled.aborted) throw new AppUpdateDownloadCancelled();
    if ((await this.#fetch(download)) === 'refused') throw new AppUpdateDownloadError('link');
  }

  async delete(version: string): Promise<void> {
    await this.#deleteWhere((other) => other === version);
  }

  /** Keeps only newer versions than the running one, and after a check of those only the offered one. */
  async cleanup(offered: { version: string | undefined } | undefined): Promise<void> {
    await this.#deleteWhere(
      (version) =>
        compare(version, this.#current) <= 0 || (offered && offered.version !== version) === true,
    );
  }

  async #fetch({
    version,
    url,
    cancelled,
    onProgress,
  }: AppUpdateDownload): Promise<'refused' | undefined> {
    const pieces = await this.#pieces(version);
    let received = pieces.reduce((sum, { size }) => sum + size, 0);
    let total: number | undefined;
    const silence = new SilenceLimit();
    silence.allow(longestSilence);
    const output = new PieceWriter(this.#files, version);
    try {
      const answer = await fetch(url, {
        headers: received > 0 ? { range: `bytes=${received}-` } : {},
        credentials: 'omit',
        cache: 'no-store',
        signal: AbortSignal.any([cancelled, silence.signal]),
      });
      const { status, body, headers } = answer;
      if (status !== 200 && status !== 206) {
        await body?.cancel();
        if (status === 416 && received > 0) return 'refused';
        throw new AppUpdateDownloadError('link');
      }
      if (status === 200) {
        await this.delete(version);
        received = 0;
      } else output.next = pieces.length;
      total = totalOf(headers, received);
      if (total !== undefined) await this.#writeLength(version, total);
      onProgress(received, total);
      const reader = body?.getReader();
      for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
        silence.allow(longestSilence);
        await output.write(part.value);
        received += part.value.length;
        onProgress(received, total);
      }
      await output.close();
      if (cancelled.aborted) throw new AppUpdateDownloadCancelled();
      if (total === undefined) await this.#writeLength(version, received);
      else if (received < total) throw new AppUpdateDownloadError('net');
      return undefined;
    } catch (error) {
      await output.close().catch(() => {});
      if (cancelled.aborted) throw new AppUpdateDownloadCancelled();
      if (error instanceof AppUpdateDownloadError) throw error;
      if (!isFull(error)) throw new AppUpdateDownloadError('net');
      throw new AppUpdateDownloadError('space', total === undefined ? 0 : total - received);
    } finally {
      silence.stop();
    }
  }

  async #pieces(version: string): Promise<readonly File[]> {
    const start = `kelvo-${version}.apk.`;
    const names = (await this.#files.list(folder)).filter((name) => name.startsWith(start));
    const files = await Promise.all(names.map((name) => this.#files.read(`${folder}/${name}`)));
    return files.filter((file) => file !== undefined);
  }

  async #writeLength(version: string, length: number): Promise<void> {
    const writer = await this.#files.create(`${folder}/kelvo-${version}.len`);
    await writer.write(`${length}`);
    await writer.close();
  }

  async #deleteWhere(isUseless: (version: string) => boolean): Promise<void> {
    for (const name of await this.#files.list(folder)) {
      const version = ownName.exec(name)?.[1];
      if (version === undefined || !isUseless(version)) continue;
      await this.#files.delete(`${folder}/${name}`).catch(() => {});
    }
  }
}

/** Writes what arrives into one piece after the other. */
class PieceWriter {
  /** The number of the next piece. */
  next = 0;
  readonly #files: FileStore;
  readonly #version: string;
  #piece: { writer: FileWriter; size: number } | undefined;

  constructor(files: FileStore, version: string) {
    this.#files = files;
    this.#version = version;
  }

  async write(chunk: Uint8Array<ArrayBuffer>): Promise<void> {
    this.#piece ??= { writer: await this.#begin(), size: 0 };
    const piece = this.#piece;
    await piece.writer.write(chunk);
    piece.size += chunk.length;
    if (piece.size >= pieceSize) await this.close();
  }

  async close(): Promise<void> {
    const piece = this.#piece;
    this.#piece = undefined;
    await piece?.writer.close();
  }

  #begin(): Promise<FileWriter> {
    const number = `${this.next++}`.padStart(6, '0');
    return this.#files.create(`${folder}/kelvo-${this.#version}.apk.${number}`);
  }
}

function totalOf(headers: Headers, received: number): number | undefined {
  const whole = /\/\s*(\d+)\s*$/.exec(headers.get('content-range') ?? '')?.[1];
  if (whole !== undefined) return Number(whole);
  const rest = headers.get('content-length')?.trim();
  return rest && /^\d+$/.test(rest) ? received + Number(rest) : undefined;
}

function isFull(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'QuotaExceededError';
}
