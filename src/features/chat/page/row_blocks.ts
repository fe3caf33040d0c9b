import { isTailKey } from '../model/chat_row_list';

/** Neighbouring rows that are built together, when they come near the part that is on screen. */
export interface RowBlock {
  /** Stays the same while rows come and go around the block. */
  readonly id: string;
  readonly keys: readonly string[];
}

/** Few enough for one task on a slow phone, and for a screen to be filled without much beyond it. */
const blockSize = 4;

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
  for (const key of keys) {
    if (key.startsWith('top-')) continue;
    // Neither a message and the time above it are parted, nor do the rows below the messages stand alone.
    if (!isTailKey(key) && messageOf(key) !== message) {
      message = messageOf(key);
      if (rows.length >= blockSize || known.has(messageOf(viewIdOf(key)))) close();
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

interface ListState {
  /** The first of the blocks that are on screen while the list stands at its end. */
  readonly screenFrom: number;
  /** The rows have been on screen for a frame. */
  readonly settled: boolean;
  /** The list stands at its end, where most conversations are read, until somebody moves it. */
  readonly moved: boolean;
  /** The key of a row to build, however far away. */
  readonly wanted: string | undefined;
}

interface BlocksNow {
  /** The rows above, for which only room is kept. */
  readonly restRows: number;
  /** `needed` ones are built at once, the others as they come near the screen. */
  readonly shown: readonly { readonly block: RowBlock; readonly needed: boolean }[];
}

/** What of the list is there now. */
export function blocksNow(
  blocks: readonly RowBlock[],
  { screenFrom, settled, moved, wanted }: ListState,
): BlocksNow {
  // Of a long conversation, the upper half of the screen comes a frame later: in one go, it would hold up touches.
  const isHalf = screenFrom > 0 && !settled;
  const neededFrom = isHalf ? (screenFrom + blocks.length) >> 1 : screenFrom;
  const shownFrom = moved ? 0 : neededFrom;
  const wantedAt = blocks.findIndex(({ keys }) => keys.includes(wanted ?? ''));
  const isNearWanted = (index: number) => wantedAt >= 0 && Math.abs(index - wantedAt) < 2;
  return {
    restRows: blocks.slice(0, shownFrom).reduce((sum, { keys }) => sum + keys.length, 0),
    shown: blocks
      .map((block, index) => ({ block, needed: index >= neededFrom || isNearWanted(index) }))
      .slice(shownFrom),
  };
}

/** Of "sep-<message id>" as of "msg-<message id>". */
function messageOf(key: string): string {
  return key.slice(4);
}

function isSame(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((key, i) => key === b[i]);
}
