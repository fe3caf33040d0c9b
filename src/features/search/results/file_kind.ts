const colors: Readonly<Record<string, string>> = {
  PDF: '#e0453a',
  ...of('#1f8f4e', 'XLS', 'XLSX', 'CSV', 'NUMBERS'),
  ...of('#8e8e93', 'ZIP', 'RAR', '7Z', 'GZ', 'TAR'),
  ...of('#e67600', 'KEY', 'PPT', 'PPTX'),
};

function of(color: string, ...endings: readonly string[]): Record<string, string> {
  return Object.fromEntries(endings.map((ending) => [ending, color]));
}

/** What the tile of a file says, and its colour: the ending of the name decides. */
export function tileOf(name: string): { readonly label: string; readonly color: string } {
  const ending = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toUpperCase() : '';
  return {
    label: [...ending].slice(0, 3).join('') || 'FILE',
    color: colors[ending] ?? '#2f6fe0',
  };
}
