import { type Field, integer, optionalText, reads, record } from '../core/record';

/**
 * Declares one kind of envelope of the live link: a record whose `kind` has a literal type, so that
 * a `switch` on it narrows.
 */
export function envelope<K extends string, F extends Readonly<Record<string, Field<unknown>>>>(
  kind: K,
  fields: F,
) {
  const type = record({
    kind: reads((): K => kind),
    /** Epoch milliseconds; 0 when the server gave none. */
    ts: integer(),
    /** On answers: the id of the command that they belong to. */
    requestId: optionalText(),
    ...fields,
  });
  return { ...type, kind };
}
