import { IconCanvas } from '../icons/icon_canvas';

/** Says that a tap opens a choice; in the text's colour. */
export function ProjectUpDownGlyph() {
  return (
    <IconCanvas size={14} strokeWidth={1.9}>
      <path d="M7 15l5 5 5-5M7 9l5-5 5 5" />
    </IconCanvas>
  );
}
