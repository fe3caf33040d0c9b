import { type RefObject, useState } from 'react';
import { flushSync } from 'react-dom';
import { useIsShown } from '../../core/use_is_shown';

/** What keeps a form from being sent, and the field that it is about. */
export interface FieldProblem<Field> {
  readonly field: Field;
  readonly text: string;
}

type Fields<Field extends string> = Readonly<Record<Field, RefObject<HTMLInputElement | null>>>;

/** The sending of a sheet's form, and what is wrong with it. */
export function useSubmit<Field extends string>(fields: Fields<Field>) {
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<{ field?: Field; text: string }>();
  const isShown = useIsShown();
  return {
    busy,
    problem,
    /** For the row of one of the texts in `entered`. */
    rowOf<Name extends string, Entered extends Readonly<Record<Name, string>>>(
      name: Name,
      entered: Entered,
      onEntered: (entered: Entered) => void,
    ) {
      return {
        flagged: (problem?.field as string) === name,
        readOnly: busy,
        value: entered[name] as string,
        onValue: (value: string) => {
          onEntered({ ...entered, [name]: value });
          setProblem(undefined);
        },
      };
    },
    /** The member has changed something. */
    edited: () => setProblem(undefined),
    refuse(found: FieldProblem<Field>) {
      setProblem(found);
      fields[found.field].current?.focus();
    },
    /** Sends, then calls `onDone`; `explain` makes of a failure what the member reads. */
    async send<T>(
      work: () => Promise<T>,
      onDone: (result: T) => void,
      explain: (error: unknown) => { field?: Field; text: string },
    ) {
      setBusy(true);
      setProblem(undefined);
      try {
        const result = await work();
        if (isShown()) onDone(result);
      } catch (error) {
        // The fields can be edited again at once.
        if (isShown()) flushSync(() => setBusy(false));
        setProblem(explain(error));
      }
    },
  };
}
