import { MemoryFileStore } from './memory_file_store';
import { openTabStorage } from './tab_storage';

/**
 * The app's own files. A path is a text like "attachment_cache/v1/tmp/a.part"; folders come into
 * being with their first file. Every failure is one of the device's storage.
 */
export interface FileStore {
  /** The file, or undefined when there is none. */
  read(path: string): Promise<File | undefined>;
  /** Begins a new file, or the old one anew; what is written counts once the writer is closed. */
  create(path: string): Promise<FileWriter>;
  /** Gives the file another path, in place of a file that is there. */
  move(from: string, to: string): Promise<void>;
  /** Removes a file, or a folder with all that it holds; nothing when there is neither. */
  delete(path: string): Promise<void>;
  /** The names of the files in a folder, in code-unit order; none when there is no folder. */
  list(folder: string): Promise<readonly string[]>;
}

export interface FileWriter {
  write(chunk: Blob | Uint8Array<ArrayBuffer> | string): Promise<void>;
  close(): Promise<void>;
  /** Ends the writing and drops what was written. */
  abort(): Promise<void>;
}

/** The files of this browser; where it offers none, ones that go with the page. */
export function openFileStore(): FileStore {
  // Only pages served over https, or by `localhost`, have files of their own, and only where anything may be stored.
  if (!navigator.storage?.getDirectory || !openTabStorage()) return new MemoryFileStore();
  return new OriginFileStore();
}

/** Files in the browser's origin-private file system. */
export class OriginFileStore implements FileStore {
  /** The folders that hold folders: opening each of them again costs more than reading a small file. */
  readonly #outerFolders = new Map<string, Promise<FileSystemDirectoryHandle>>();
  #lastRemoval: Promise<unknown> = Promise.resolve();

  async read(path: string): Promise<File | undefined> {
    const place = split(path);
    return absentAsUndefined(async () => {
      const folder = await this.#openFolder(place.folders, false);
      return await (await folder.getFileHandle(place.name)).getFile();
    });
  }

  async create(path: string): Promise<FileWriter> {
    const { folders, name } = split(path);
    const folder = await this.#makeFolder(folders);
    return await (await folder.getFileHandle(name, { create: true })).createWritable();
  }

  async move(from: string, to: string): Promise<void> {
    const source = split(from);
    const target = split(to);
    const file = await (await this.#openFolder(source.folders, false)).getFileHandle(source.name);
    await (file as MovableFile).move(await this.#makeFolder(target.folders), target.name);
  }

  async delete(path: string): Promise<void> {
    const { folders, name } = split(path);
    const remove = async () => {
      await (await this.#openFolder(folders, false)).removeEntry(name, { recursive: true });
    };
    // One at a time: the browser refuses to remove a folder while something in it is being removed.
    const removal = this.#lastRemoval.then(() => absentAsUndefined(remove));
    this.#lastRemoval = removal.catch(() => {});
    await removal;
  }

  async list(path: string): Promise<readonly string[]> {
    const names: string[] = [];
    await absentAsUndefined(async () => {
      const folder = await this.#openFolder(parts(path), false);
      for await (const entry of folder.values()) if (entry.kind === 'file') names.push(entry.name);
    });
    return names.filter((name) => !name.endsWith(beingWritten)).sort();
  }

  async #makeFolder(names: readonly string[]): Promise<FileSystemDirectoryHandle> {
    try {
      return await this.#openFolder(names, true);
    } catch {
      // Somebody may just have looked in vain for an outer folder, or deleted it.
      this.#outerFolders.clear();
      return this.#openFolder(names, true);
    }
  }

  async #openFolder(names: readonly string[], create: boolean): Promise<FileSystemDirectoryHandle> {
    const name = names.at(-1);
    if (name === undefined) return navigator.storage.getDirectory();
    const outer = names.slice(0, -1);
    const path = outer.join('/');
    const opening = this.#outerFolders.get(path) ?? this.#openFolder(outer, create);
    this.#outerFolders.set(path, opening);
    try {
      return await (await opening).getDirectoryHandle(name, { create });
    } catch (error) {
      // The outer folder may have been deleted and made anew.
      this.#outerFolders.clear();
      throw error;
    }
  }
}

/** Chromium keeps what a writer holds beside the file until the writer is closed. */
const beingWritten = '.crswap';

/** Chromium has had this for files of the origin since version 110; the type library lacks it. */
interface MovableFile extends FileSystemFileHandle {
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

async function absentAsUndefined<T>(work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work();
  } catch (error) {
    const absent = ['NotFoundError', 'TypeMismatchError'];
    if (error instanceof DOMException && absent.includes(error.name)) return undefined;
    throw error;
  }
}

function parts(path: string): string[] {
  return path.split('/').filter((part) => part !== '');
}

function split(path: string): { folders: string[]; name: string } {
  const folders = parts(path);
  const name = folders.pop();
  if (name === undefined) throw new Error('a file needs a name');
  return { folders, name };
}
