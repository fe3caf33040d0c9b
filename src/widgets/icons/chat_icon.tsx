import { chatIconDrawings } from './chat_icon_drawings';
import { IconCanvas } from './icon_canvas';

export type ChatIconKind = keyof typeof chatIconDrawings;

/** A pictogram of the chat and its media: outlined, a few of them solid, in the text's colour. */
export function ChatIcon({
  kind,
  size,
  stroke,
}: {
  kind: ChatIconKind;
  size: number;
  /** Replaces the kind's own line width, in grid units; solid kinds have none. */
  stroke?: number;
}) {
  const [width, ...parts] = chatIconDrawings[kind];
  const solid = width === 0;
  return (
    <IconCanvas size={size} strokeWidth={solid ? 0 : (stroke ?? width)}>
      {parts.map((part) => (
        <path key={part} d={part} fill={solid ? 'currentColor' : undefined} />
      ))}
    </IconCanvas>
  );
}
