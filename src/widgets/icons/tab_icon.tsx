import { IconCanvas } from './icon_canvas';
import { listIconPaths } from './list_icon_paths';
import { box, circle } from './path_data';

/** `detail` is drawn as a line only, also in the filled form. */
const drawings: Record<KelvoTabIconKind, { shape: string; detail?: string }> = {
  messages: { shape: 'M7.9 20A9 9 0 1 0 4 16.1L2 22z' },
  contacts: { shape: listIconPaths.users },
  project: { shape: box(3.5, 4, 20.5, 20, 3), detail: 'M8 8v8M12 8v5M16 8v3' },
  me: { shape: `M19 21v-2a4 4 0 0 0-4-4H9a4 4 0 0 0-4 4v2${circle(12, 7, 4)}` },
};

export type KelvoTabIconKind = 'messages' | 'contacts' | 'project' | 'me';

/** The icon of a home tab; the selected tab's is lightly filled. Its line grows like a list icon's. */
export function KelvoTabIcon({
  kind,
  size,
  selected = false,
}: {
  kind: KelvoTabIconKind;
  size: number;
  selected?: boolean;
}) {
  const { shape, detail = '' } = drawings[kind];
  return (
    <IconCanvas size={size} strokeWidth={(1.9 * size) / 24}>
      {selected && <path d={shape} fill="currentColor" fillOpacity={0.18} stroke="none" />}
      <path d={shape + detail} />
    </IconCanvas>
  );
}
