/** A refused call, in the form every client of the service reads: a message, a code and what else helps. */
export class ApiError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: Readonly<Record<string, unknown>> = {},
  ) {
    super(message);
  }

  get body() {
    return { ok: false, error: this.message, code: this.code, ...this.details };
  }
}

export const notFound = (what: string) => new ApiError(404, 'NOT_FOUND', `${what}不存在`);
export const forbidden = (message: string) => new ApiError(403, 'FORBIDDEN', message);
export const invalid = (message: string) => new ApiError(400, 'REQUEST_INVALID', message);
