import {
  asBool,
  asDouble,
  asInt,
  asMap,
  asMapList,
  asStringList,
  asText,
  intOr,
  type JsonMap,
} from './wire_json';

/** Reads one value of decoded JSON; a missing, null or ill-typed one gives the field's default. */
export interface Field<T> {
  /** The wire's key where it differs from the field's name. */
  readonly key?: string;
  /** `json` is the whole map, for a field whose rule looks at others too. */
  read(value: unknown, json: JsonMap): T;
}

type Fields = Readonly<Record<string, Field<unknown>>>;
type ValuesOf<F extends Fields> = {
  readonly [K in keyof F]: F[K] extends Field<infer T> ? T : never;
};

/** A record's declaration: its reader, and the source of its type. */
export interface RecordType<T> {
  /** The declared fields, for records that extend this one. */
  readonly fields: { readonly [K in keyof T]: Field<T[K]> };
  /** Reads any value; what is not a map reads like an empty one. Never throws. */
  fromJson(value: unknown): T;
  /** Every map of a list, in order; an empty list when the value is none. */
  listFromJson(value: unknown): readonly T[];
  /** A record made here rather than received: what is not given has its default. */
  of(values: Partial<T>): T;
}

export type RecordOf<R> = R extends RecordType<infer T> ? T : never;

/**
 * Declares a record once:
 *
 *     export const UserCard = record({ id: text(), avatar: optionalText() });
 *     export type UserCard = RecordOf<typeof UserCard>;
 *
 * Records are immutable; change one by copying: `{ ...card, name }`.
 */
export function record<F extends Fields>(fields: F): RecordType<ValuesOf<F>> {
  type T = ValuesOf<F>;
  const entries = Object.entries(fields).map(([name, field]) => ({
    name,
    key: field.key ?? name,
    field,
  }));
  const readMap = (json: JsonMap): T => {
    const values: Record<string, unknown> = {};
    for (const { name, key, field } of entries) values[name] = field.read(json[key], json);
    return values as T;
  };
  return {
    fields: fields as unknown as RecordType<T>['fields'],
    fromJson: (value) => readMap(asMap(value) ?? {}),
    listFromJson: (value) => (asMapList(value) ?? []).map(readMap),
    of: (values) => ({ ...readMap({}), ...values }),
  };
}

export const text = (fallback = ''): Field<string> => ({
  read: (value) => asText(value) ?? fallback,
});
export const optionalText = (): Field<string | undefined> => ({ read: asText });
export const optionalNonEmptyText = (): Field<string | undefined> => ({
  read: (value) => asText(value) || undefined,
});
export const flag = (fallback = false): Field<boolean> => ({
  read: (value) => asBool(value) ?? fallback,
});
export const optionalFlag = (): Field<boolean | undefined> => ({ read: asBool });
export const integer = (fallback = 0): Field<number> => ({
  read: (value) => intOr(value, fallback),
});
export const optionalInteger = (): Field<number | undefined> => ({ read: asInt });
export const optionalNumber = (): Field<number | undefined> => ({ read: asDouble });
export const optionalMap = (): Field<JsonMap | undefined> => ({ read: asMap });
export const textList = (): Field<readonly string[]> => ({
  read: (value) => asStringList(value) ?? [],
});
export const optionalTextList = (): Field<readonly string[] | undefined> => ({
  read: asStringList,
});
/** The value as it came, null included, for a later reader. */
export const raw = (): Field<unknown> => ({ read: (value) => value });

/** A record inside the record; absent when the value is not a map. */
export const optional = <T>(type: RecordType<T>): Field<T | undefined> => ({
  read: (value) => {
    const map = asMap(value);
    return map && type.fromJson(map);
  },
});
/** A record inside the record; one of defaults when the value is not a map. */
export const nested = <T>(type: RecordType<T>): Field<T> => ({ read: type.fromJson });
/** A record whose fields lie in the same map as those around it. */
export const inline = <T>(type: RecordType<T>): Field<T> => ({
  read: (_, json) => type.fromJson(json),
});
export const listOf = <T>(type: RecordType<T>): Field<readonly T[]> => ({
  read: type.listFromJson,
});
export const optionalListOf = <T>(type: RecordType<T>): Field<readonly T[] | undefined> => ({
  read: (value) => (Array.isArray(value) ? type.listFromJson(value) : undefined),
});
/** The same record; its lists leave out every item that fails `test`. */
export const listedOnlyIf = <T>(
  type: RecordType<T>,
  test: (item: T) => boolean,
): RecordType<T> => ({
  ...type,
  listFromJson: (value) => type.listFromJson(value).filter(test),
});
/** A record inside the record; absent when it fails `test`, as one of defaults should. */
export const optionalIf = <T>(
  type: RecordType<T>,
  test: (item: T) => boolean,
): Field<T | undefined> => ({
  read: (value) => {
    const item = type.fromJson(value);
    return test(item) ? item : undefined;
  },
});
/** Records by the keys of a map; entries that are no maps are skipped. */
export const mapOf = <T>(type: RecordType<T>): Field<ReadonlyMap<string, T>> => ({
  read: (value) => {
    const items = new Map<string, T>();
    for (const [key, entry] of Object.entries(asMap(value) ?? {})) {
      if (asMap(entry)) items.set(key, type.fromJson(entry));
    }
    return items;
  },
});
/** A field with a rule of its own. */
export const reads = <T>(read: Field<T>['read']): Field<T> => ({ read });
/** The same field under another key of the wire. */
export const from = <T>(key: string, field: Field<T>): Field<T> => ({ key, read: field.read });
