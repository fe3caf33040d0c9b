import { isTailKey } from '../model/chat_row_list';

/** Neighbouring rows that are built together, when they come near the part that is on screen. */
export interface RowBlock {
  /** Stays the same while rows come and go around the block. */
  readonly id: string;
  readonly keys: readonly string[];
}

const blockSize = 10;
/** So many rows at the end are in smaller blocks: of them, as few as the screen needs are built at first. */
const endRows = 24;
const endBlockSize = 4;

/**
 * Cuts the rows of a list into blocks, all but the one above the messages. Blocks of `before` that still are as they
 * were are handed on, so that neither older messages nor newer ones touch what is on screen.
 */
export function cutIntoBlocks(
  keys: readonly string[],
  before: readonly RowBlock[],
  viewIdOf: (key: string) => string = (key) => key,
): readonly RowBlock[] {
  const known = new Map(before.map((block) => [block.id, block]));
  const blocks: RowBlock[] = [];
  let rows: string[] = [];
  const close = () => {
    const [first] = rows;
    if (first === undefined) return;
    const id = messageOf(viewIdOf(first));
    const old = known.get(id);
    blocks.push(old && isSame(old.keys, rows) ? old : { id, keys: rows });
    rows = [];
  };
  let message = '';
  for (const [index, key] of keys.entries()) {
    if (key.startsWith('top-')) continue;
    // Neither a message and the time above it are parted, nor do the rows below the messages stand alone.
    if (!isTailKey(key) && messageOf(key) !== message) {
      message = messageOf(key);
      const size = keys.length - index > endRows ? blockSize : endBlockSize;
      if (rows.length >= size || known.has(messageOf(viewIdOf(key)))) close();
    }
    rows.push(key);
  }
  close();
  return blocks;
}

/** The first of those blocks at the end that fill `height`, if no row is lower than `leastHeightOf` says. */
export function endBlocksFrom(
  blocks: readonly RowBlock[],
  height: number,
  leastHeightOf: (key: string) => number,
): number {
  let from = blocks.length;
  for (let filled = 0; from > 0 && filled < height; from--) {
    for (const key of blocks[from - 1]?.keys ?? []) filled += leastHeightOf(key);
  }
  return from;
}

/** Of "sep-<message id>" as of "msg-<message id>". */
function messageOf(key: string): string {
  return key.slice(4);
}

function isSame(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((key, i) => key === b[i]);
}
