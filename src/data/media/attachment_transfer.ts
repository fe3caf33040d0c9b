import { CacheError } from './cache_error';

/** How long the server may send nothing. */
const longestStall = 60_000;

export type Chunks = AsyncIterable<Uint8Array<ArrayBuffer>>;

interface OpenedFile {
  /** As far as the server tells it. */
  readonly size: number | undefined;
  readonly isPage: boolean;
  readonly chunks: Chunks;
}

/** One request for a file. Every failure of it is a `CacheError`. */
export class AttachmentTransfer {
  readonly #ending = new AbortController();
  readonly #signal: AbortSignal;

  /** Ends also when `cancelled` does, with its reason. */
  constructor(cancelled: AbortSignal) {
    this.#signal = AbortSignal.any([cancelled, this.#ending.signal]);
  }

  async open(url: string): Promise<OpenedFile> {
    const response = await this.#heed(fetch(url, { signal: this.#signal }));
    const { status, ok, body, type } = response;
    if (status === 401 || status === 403) throw new CacheError('auth');
    if (status === 404) throw new CacheError('notFound');
    if (!ok || !body) throw new CacheError('http');
    const size = sizeOf(response);
    const isPage = response.headers.get('content-type')?.includes('html') ?? false;
    // Another origin hides whether it compressed the body, so there the size proves nothing.
    return { size, isPage, chunks: this.#read(body, type === 'cors' ? undefined : size) };
  }

  /** Lets go of the connection, whether or not everything was read. */
  end(): void {
    this.#ending.abort();
  }

  async *#read(body: ReadableStream<Uint8Array<ArrayBuffer>>, size: number | undefined) {
    const reader = body.getReader();
    let received = 0;
    for (;;) {
      const { done, value } = await this.#heed(reader.read());
      if (done) break;
      received += value.length;
      yield value;
    }
    if (size !== undefined && size !== received) throw new CacheError('network');
  }

  async #heed<T>(news: Promise<T>): Promise<T> {
    const stall = setTimeout(() => this.#ending.abort(new CacheError('network')), longestStall);
    try {
      return await news;
    } catch {
      throw this.#signal.aborted ? this.#signal.reason : new CacheError('network');
    } finally {
      clearTimeout(stall);
    }
  }
}

function sizeOf({ headers }: Response): number | undefined {
  const length = headers.get('content-length') ?? '';
  // Of a compressed body it is the compressed length.
  return /^\d+$/.test(length) && !headers.has('content-encoding') ? Number(length) : undefined;
}
