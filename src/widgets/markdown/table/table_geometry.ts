/** Where the columns and rows of a table lie: their beginnings, then the end of the last one. */
export interface TableGeometry {
  readonly columnEdges: readonly number[];
  readonly rowEdges: readonly number[];
  readonly pinnedColumns: number;
  readonly pinnedWidth: number;
}

interface Offset {
  readonly left: number;
  readonly top: number;
}

export interface CellPlace {
  readonly column: number;
  readonly row: number;
}

/** The first column that shows beside the pinned ones, even if only a part of it. */
export function anchorColumn(
  { columnEdges, pinnedColumns, pinnedWidth }: TableGeometry,
  left: number,
) {
  const shown = left + pinnedWidth + 0.5;
  const column = columnEdges.findIndex(
    (_, index) => index >= pinnedColumns && (columnEdges[index + 1] ?? 0) > shown,
  );
  return column === -1 ? Math.max(0, columnEdges.length - 2) : column;
}

/** The cell in the corner below the header and beside the pinned columns; one that is half gone does not count. */
export function topLeft(geometry: TableGeometry, { left, top }: Offset): CellPlace {
  const { columnEdges, rowEdges, pinnedColumns, pinnedWidth } = geometry;
  if (columnEdges.length < 2 || rowEdges.length < 2) return { column: 0, row: 0 };
  return {
    column: firstShown(columnEdges, pinnedColumns, left + pinnedWidth),
    row: top <= 0 ? 0 : firstShown(rowEdges, 1, top + headerHeight(geometry)),
  };
}

/** How far to scroll to have a cell in that corner; `from` where nothing has to be scrolled past. */
export function offsetOf(
  geometry: TableGeometry,
  { column, row }: CellPlace,
  from: Offset,
): Offset {
  const { columnEdges, rowEdges, pinnedColumns, pinnedWidth } = geometry;
  const left = column > pinnedColumns ? columnEdges[column] : undefined;
  const top = row > 0 ? rowEdges[row] : undefined;
  return {
    left: left === undefined ? from.left : left - pinnedWidth,
    top: top === undefined ? from.top : top - headerHeight(geometry),
  };
}

function headerHeight({ rowEdges: [top = 0, bottom = top] }: TableGeometry): number {
  return bottom - top;
}

function firstShown(edges: readonly number[], start: number, from: number): number {
  const last = edges.length - 2;
  let item = start;
  while (item < last && from >= (edges[item + 1] ?? 0)) item++;
  if (item >= last) return item;
  const [begin = 0, end = 0] = edges.slice(item, item + 2);
  return end - from < (end - begin) / 2 ? item + 1 : item;
}
