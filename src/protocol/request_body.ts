import type { JsonMap } from '../core/wire_json';

/** A request body of the values that are given; without any, there is nothing to change. */
export function bodyOf(values: JsonMap): JsonMap {
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined));
}

export function isEmptyBody(body: JsonMap): boolean {
  return Object.keys(body).length === 0;
}
