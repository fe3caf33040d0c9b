import { IconCanvas } from './icon_canvas';
import { listIconPaths } from './list_icon_paths';

export type KelvoListIconKind = keyof typeof listIconPaths;

const thin: ReadonlySet<KelvoListIconKind> = new Set(['users', 'org', 'orgFull']);

/** An icon of a row or tile. Its line grows with the square of its size, so small ones stay light. */
export function KelvoListIcon({ kind, size }: { kind: KelvoListIconKind; size: number }) {
  const width = thin.has(kind) ? 1.8 : 2;
  return (
    <IconCanvas size={size} strokeWidth={(width * size) / 24}>
      <path d={listIconPaths[kind]} />
    </IconCanvas>
  );
}
