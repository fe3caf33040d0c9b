import { useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { isOther, keptEdits } from '../../../data/kept_edits';
import { OtherVersion } from '../../../widgets/forms/text_edit_parts';

interface Edit {
  readonly text: string;
  /** What was saved when the member began. */
  readonly basis: string;
  /** The version that is not in the field, where somebody has saved another one since. */
  readonly aside?: string;
}

/** A group's text in its field. What the member does not save waits for the next time, however the page was left. */
export function useKeptText(id: string, saved: string) {
  const edits = useProvider(keptEdits);
  const isShown = useIsShown();
  const [edit, setEdit] = useState<Edit>({ text: saved, basis: saved });
  const { text, basis } = edit;
  const isOutdated = isOther(saved, basis);
  if (isOutdated && !isOther(text, basis)) setEdit({ ...edit, text: saved, basis: saved });
  const aside = isOutdated ? saved : edit.aside;
  const swap = (other: string) => {
    edits.putAside(id, text, saved);
    edits.keep(id, other, saved);
    setEdit({ text: other, basis: saved, aside: text });
  };
  return {
    text,
    write: (text: string) => {
      edits.keep(id, text, basis);
      setEdit({ ...edit, text });
    },
    /** Goes on with what waits, else with what is saved. */
    begin: async () => {
      const untouched = { text: saved, basis: saved };
      setEdit(untouched);
      const start = await edits.resume(id, saved);
      if (isShown()) setEdit((now) => (now === untouched ? { ...now, ...start } : now));
    },
    forget: () => edits.forgetAll(id),
    otherVersion: aside !== undefined && (
      <OtherVersion isSaved={!isOther(aside, saved)} onSwap={() => swap(aside)} />
    ),
  };
}
