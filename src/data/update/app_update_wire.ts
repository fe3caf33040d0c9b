/*
 * Fetches the update document and keeps the last run version in a small file. The document is
 * returned unjudged.
 */
import type { FileStore } from '../../platform/file_store';

const answerTime = 10_000;
const lastRunFile = 'app_update_last_run';

/** The server's document about updates; undefined when it publishes none. */
export async function fetchOffer(server: string): Promise<unknown> {
  // A slash at the end of the server address is dropped, so the path never starts with two.
  const address = `${server.replace(/\/$/, '')}/api/desktop/update-android.json`;
  // The time limit also covers reading the body.
  const answer = await fetch(address, { signal: AbortSignal.timeout(answerTime) });
  if (answer.status === 404) return undefined;
  if (answer.status !== 200) throw new Error(`HTTP ${answer.status}`);
  return answer.json();
}

/** Remembers which version of the app ran last. */
export class LastRun {
  readonly #files: Pick<FileStore, 'read' | 'create'>;

  constructor(files: Pick<FileStore, 'read' | 'create'>) {
    this.#files = files;
  }

  async read(): Promise<string | undefined> {
    const file = await this.#files.read(lastRunFile);
    // Undefined when no file has been written yet.
    return (await file?.text())?.trim();
  }

  async write(version: string): Promise<void> {
    const writer = await this.#files.create(lastRunFile);
    await writer.write(version);
    await writer.close();
  }
}
