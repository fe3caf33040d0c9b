import type { JsonMap } from './wire_json';

interface KelvoApiFailure {
  status: number;
  error: string;
  code?: string;
  details?: JsonMap;
}

/** The one failure of a server call. */
export class KelvoApiError extends Error {
  override readonly name = 'KelvoApiError';
  /** The reply's HTTP status; 0 when there was no reply, or one of an unusable shape. */
  readonly status: number;
  /** The server's message, or a text of our own that can be shown. */
  readonly error: string;
  /** The server's word for the failure, such as "AUTH_REQUIRED". */
  readonly code: string | undefined;
  /** What else the server said, such as "retryAfterMs". */
  readonly details: JsonMap | undefined;

  constructor({ status, error, code, details }: KelvoApiFailure) {
    super(error);
    this.status = status;
    this.error = error;
    this.code = code;
    this.details = details;
  }

  /** No reply arrived: no network, a time-out, or a request that its caller cancelled. */
  static noReply(): KelvoApiError {
    return new KelvoApiError({ status: 0, error: '网络连接失败，请检查网络后重试' });
  }

  /** The answer to the same call would be the same next time. */
  get isFinal(): boolean {
    return this.status >= 400 && this.status < 500 && ![408, 429].includes(this.status);
  }

  /** Nobody knows what became of the call: the server may have done it all the same. */
  get isUnanswered(): boolean {
    return [0, 408].includes(this.status) || this.status >= 500 || this.code === 'RELAY_TIMEOUT';
  }

  /** For this member there is no such thing, or no more. */
  get isGone(): boolean {
    return [403, 404].includes(this.status);
  }

  override toString(): string {
    return `KelvoApiError(${this.status}, ${this.code ?? null}, ${this.error})`;
  }
}
