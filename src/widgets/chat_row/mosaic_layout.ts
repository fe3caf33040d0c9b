export interface MosaicLayout {
  /** The side of each cell. */
  readonly cell: number;
  readonly places: readonly { readonly left: number; readonly top: number }[];
}

/** Where up to nine cells stand in a square tile. A first row that is not full is centred. */
export function mosaicLayout(count: number, extent = 48): MosaicLayout {
  const n = Math.min(Math.max(count, 0), 9);
  const [margin, gap] = extent === 48 ? [4, 2] : [2, 1.5];
  const inner = extent - 2 * margin;
  if (n < 2) return { cell: inner, places: n === 0 ? [] : [{ left: margin, top: margin }] };

  const columns = n > 4 ? 3 : 2;
  const rows = Math.ceil(n / columns);
  const cell = (inner - (columns - 1) * gap) / columns;
  const step = cell + gap;
  const centred = (cells: number) => margin + (inner - (cells * step - gap)) / 2;
  const places = Array.from({ length: rows }, (_, row) => {
    const inRow = row === 0 ? n - columns * (rows - 1) : columns;
    return Array.from({ length: inRow }, (_, column) => ({
      left: centred(inRow) + column * step,
      top: centred(rows) + row * step,
    }));
  });
  return { cell, places: places.flat() };
}
