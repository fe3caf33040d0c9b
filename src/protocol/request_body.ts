import type { JsonMap } from '../core/wire_json';

/** The same values in the same order, without those that are undefined: the wire leaves them out. */
export function withoutAbsent<T extends object>(values: T): T {
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as T;
}

/** Without any value there is nothing to change. */
export function isEmptyBody(body: JsonMap): boolean {
  return Object.keys(body).length === 0;
}
