import { ApiError } from './api_error';
import { intOf, type Query } from './request_values';

/** Where an item stands in its list: compared part by part, ascending, names by their pinyin. */
export type Position = readonly (string | number)[];

export interface Page<T> {
  readonly items: T[];
  readonly nextCursor: string | undefined;
}

/**
 * Sorts items by their position and gives one page. The cursor holds the position of the last item
 * that was given, not its index: items that come or go between two calls make no gap or repeat.
 */
export function pageOf<T>(
  items: readonly T[],
  positionOf: (item: T) => Position,
  query: Query,
  defaultLimit = 50,
): Page<T> {
  const limit = Math.min(Math.max(intOf(query.limit) ?? defaultLimit, 1), 200);
  const after = query.cursor ? readCursor(query.cursor) : undefined;
  const rest = items
    .map((item) => ({ item, position: positionOf(item) }))
    .filter(({ position }) => !after || comparePositions(position, after) > 0)
    .sort((a, b) => comparePositions(a.position, b.position));
  const page = rest.slice(0, limit);
  const last = rest.length > limit ? page.at(-1) : undefined;
  return {
    items: page.map(({ item }) => item),
    nextCursor: last && writeCursor(last.position),
  };
}

const { compare: compareTexts } = new Intl.Collator('zh-Hans-CN');

function comparePositions(a: Position, b: Position): number {
  for (const [index, part] of a.entries()) {
    const other = b[index];
    if (other === undefined || part === other) continue;
    if (typeof part === 'number') return part < Number(other) ? -1 : 1;
    const order = compareTexts(part, String(other));
    if (order !== 0) return order;
  }
  return 0;
}

const writeCursor = (position: Position) =>
  Buffer.from(JSON.stringify(position)).toString('base64url');

function readCursor(cursor: string): Position {
  try {
    const position: unknown = JSON.parse(Buffer.from(cursor, 'base64url').toString());
    if (Array.isArray(position)) return position;
  } catch {
    // Not one of ours.
  }
  throw new ApiError(400, 'CURSOR_INVALID', '列表已更新，请重新加载');
}
