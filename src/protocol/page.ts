import type { RecordType } from '../core/record';
import { asMap, asText } from '../core/wire_json';

/** One page of a list; without `nextCursor` it is the last. */
export interface ProjectPage<T> {
  readonly items: readonly T[];
  readonly nextCursor: string | undefined;
}

/** Reads a page whose items the reply holds under `key`. */
export function readPage<T>(reply: unknown, key: string, type: RecordType<T>): ProjectPage<T> {
  const json = asMap(reply);
  return { items: type.listFromJson(json?.[key]), nextCursor: asText(json?.nextCursor) };
}
