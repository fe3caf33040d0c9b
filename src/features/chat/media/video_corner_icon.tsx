/*
 * Draws one of two sets of corner strokes; the prop's type comes from the keys of `corners`, so an
 * entry added there becomes an allowed `kind`.
 */
import { IconCanvas } from '../../../widgets/icons/icon_canvas';

const corners = {
  maximize:
    'M8 3H5a2 2 0 0 0-2 2v3M21 8V5a2 2 0 0 0-2-2h-3M3 16v3a2 2 0 0 0 2 2h3M16 21h3a2 2 0 0 0 2-2v-3',
  minimize:
    'M8 3v3a2 2 0 0 1-2 2H3M21 8h-3a2 2 0 0 1-2-2V3M3 16h3a2 2 0 0 1 2 2v3M16 21v-3a2 2 0 0 1 2-2h3',
};

/** Leads a video to the whole screen, and back. */
export function ChatVideoCornerIcon({ kind }: { kind: keyof typeof corners }) {
  return (
    <IconCanvas size={16} strokeWidth={1.9}>
      <path d={corners[kind]} />
    </IconCanvas>
  );
}
