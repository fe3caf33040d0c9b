/** Lenient readers of decoded JSON: type tests, never conversions, and never an exception. */

export type JsonMap = Readonly<Record<string, unknown>>;

export function asMap(value: unknown): JsonMap | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined;
  // A spread defines its keys, so that a key like "__proto__" is only a key.
  return { ...value };
}

export function asMapList(value: unknown): JsonMap[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.map(asMap).filter((item) => item !== undefined);
}

export function asInt(value: unknown): number | undefined {
  // 1e400 reads as Infinity, which is no integer.
  if (typeof value !== 'number' || !Number.isFinite(value)) return undefined;
  return Math.trunc(value) + 0;
}

export function intOr(value: unknown, fallback: number): number {
  return asInt(value) ?? fallback;
}

export function asDouble(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}

export function asBool(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function asStringList(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.filter((item) => typeof item === 'string');
}
