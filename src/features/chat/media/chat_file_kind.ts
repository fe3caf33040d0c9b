/** What kind of file a name and a media type speak of, for the tile that stands for it. */

const kinds = {
  pdf: { color: '#e0453a', extensions: ['pdf'], types: ['pdf'] },
  doc: {
    color: '#2f6fe0',
    extensions: ['doc', 'docx', 'txt', 'md', 'rtf', 'pages'],
    types: ['word'],
  },
  xls: {
    color: '#1f8f4e',
    extensions: ['xls', 'xlsx', 'csv', 'numbers'],
    types: ['sheet', 'excel'],
  },
  key: { color: '#e67600', extensions: ['ppt', 'pptx', 'key'], types: ['presentation'] },
  /** Everything else. */
  zip: { color: '#8e8e93', extensions: [], types: [] },
} as const satisfies Record<string, FileKind>;

interface FileKind {
  readonly color: string;
  readonly extensions: readonly string[];
  /** Parts of media types. */
  readonly types: readonly string[];
}

/** In lower case, without the dot; empty when there is none. */
export function extOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}

export function tileLabelOf(mime: string | undefined, name: string): string {
  return kindOf(mime, name).toUpperCase();
}

export function tileColorOf(mime: string | undefined, name: string): string {
  return kinds[kindOf(mime, name)].color;
}

/** The first kind that either fits, so that a type can win over an extension. */
function kindOf(mime: string | undefined, name: string): keyof typeof kinds {
  const extension = extOf(name);
  const type = mime?.toLowerCase() ?? '';
  const names = Object.keys(kinds) as (keyof typeof kinds)[];
  const fits = ({ extensions, types }: FileKind) =>
    extensions.includes(extension) || types.some((part) => type.includes(part));
  return names.find((name) => fits(kinds[name])) ?? 'zip';
}
