import { useValue } from '../../core/use_value';
import type { FormDraft } from '../../data/form_drafts';

/** What a form shows, and the way to change it: the saved values, and over them what the member has changed. */
export function useFormDraft<T extends object>(draft: FormDraft<T>, saved: T) {
  const entered: T = { ...saved, ...useValue(draft) };
  const enter = (changes: Partial<T>) => {
    draft.value = changesOf({ ...saved, ...draft.value, ...changes }, saved);
  };
  return [entered, enter] as const;
}

/** What is as it was saved is no draft: it would undo what is changed elsewhere. */
function changesOf<T extends object>(entered: T, saved: T): Partial<T> {
  const fields = Object.keys(entered) as (keyof T)[];
  const changed = fields.filter(
    (field) => JSON.stringify(entered[field]) !== JSON.stringify(saved[field]),
  );
  return Object.fromEntries(changed.map((field) => [field, entered[field]])) as Partial<T>;
}
