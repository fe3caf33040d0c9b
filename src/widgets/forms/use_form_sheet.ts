import { type ReactNode, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { type FormDraft, FormDrafts } from '../../data/form_drafts';
import { keptEdits } from '../../data/kept_edits';
import type { PageEntry } from '../../motion/pages/page_stack';
import { useTapPlace } from '../../motion/use_tap_place';
import { useOverlays } from '../overlays/kelvo_overlays';

/** What a sheet with a form gets; it closes with a result once that is sent. */
export interface FormSheetProps<Values, Result> {
  readonly page: PageEntry<Result>;
  readonly draft: FormDraft<Values>;
  /** The member wants none of what they entered. */
  readonly onGiveUp: () => void;
}

/**
 * Opens sheets of one kind, each with what the member entered there last time and did not send:
 *
 *     const showForm = useFormSheet<Access>('access', 'key');
 *     const saved = await showForm<Saved>(id, (form) => <AccessSheet {...form} />);
 *
 * `secret` is the field that is never stored.
 */
export function useFormSheet<Values extends object>(kind: string, secret?: keyof Values & string) {
  const overlays = useOverlays();
  const noteTap = useTapPlace();
  const kept = useProvider(keptEdits);
  const [drafts] = useState(() => new FormDrafts<Values>(kept, kind, secret));
  return async <Result>(
    id: string,
    sheet: (form: FormSheetProps<Values, Result>) => ReactNode,
  ): Promise<Result | undefined> => {
    const isStillThere = noteTap();
    const draft = await drafts.of(id);
    if (!isStillThere()) return undefined;
    const onGiveUp = () => drafts.forget(id);
    const result = await overlays.showSheet<Result>((page) => sheet({ page, draft, onGiveUp }));
    if (result !== undefined) drafts.forget(id);
    return result;
  };
}
