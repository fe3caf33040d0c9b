import { IconCanvas } from './icon_canvas';
import { lineIconPaths } from './line_icon_paths';

export type KelvoLineIconKind = keyof typeof lineIconPaths;

/** One of the app's outline icons, in the text's colour. */
export function KelvoLineIcon({
  kind,
  size,
  strokeWidth = 1.9,
}: {
  kind: KelvoLineIconKind;
  size: number;
  strokeWidth?: number;
}) {
  return (
    <IconCanvas size={size} strokeWidth={strokeWidth}>
      <path d={lineIconPaths[kind]} />
    </IconCanvas>
  );
}
