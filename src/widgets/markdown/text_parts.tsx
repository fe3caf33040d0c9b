import {
  createContext,
  type PointerEvent,
  startTransition,
  useContext,
  useEffect,
  useState,
} from 'react';
import { watchEdge } from '../../motion/list/list_edges';
import { useBuiltNear } from '../../motion/list/use_built_near';
import { inOrder } from './in_order';
import styles from './kelvo_markdown_view.module.css';
import { MarkdownBlock } from './markdown_block';
import { MarkdownChunkSplitter } from './markdown_chunk_splitter';
import { parseRepaired } from './markdown_document';
import { estimateSize, type TextSize } from './text_size';

/**
 * Set by a list that stands at its end: the width of its texts, and how much of it is on screen. Long answers in it
 * are built from their end, as far as the screen needs them.
 */
export const TextRoomContext = createContext<TextSize | undefined>(undefined);

/** Some blocks of a long text. */
interface TextPart {
  readonly source: string;
  readonly size: TextSize;
  /** It may be on screen at once. */
  readonly needed: boolean;
}

interface TextParts {
  readonly earlier: readonly TextPart[];
  readonly end: string;
}

/** Text that is marked with a mouse must all be there: it can be copied. */
export function useMarking() {
  const [marked, setMarked] = useState(false);
  const onPointerDown = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'mouse') startTransition(() => setMarked(true));
  };
  return { marked, onPointerDown };
}

/** Shorter texts are built in one go. */
const longText = 1024;

/** Cuts a long text into parts. One that was `whole` once stays so: its blocks keep their elements. */
export function useTextParts(text: string, whole: boolean): TextParts {
  const room = useContext(TextRoomContext);
  const [isWhole, setWhole] = useState(whole);
  if (whole && !isWhole) setWhole(true);
  if (!room || whole || isWhole || text.length < longText) return { earlier: [], end: text };
  return cutIntoParts(text, room);
}

function cutIntoParts(text: string, room: TextSize): TextParts {
  const chunks = new MarkdownChunkSplitter().update(text.replace(/\r\n?/g, '\n'));
  const end = chunks.at(-1)?.source ?? '';
  let { height } = estimateSize(end, room.width);
  const earlier: TextPart[] = [];
  for (const { source } of chunks.slice(0, -1).reverse()) {
    const size = estimateSize(source, room.width);
    const [next] = earlier;
    // Few larger places cost less than many.
    if (next && !next.needed && next.source.length < longText)
      earlier[0] = join(source, size, next);
    else earlier.unshift({ source, size, needed: height < room.height });
    height += size.height;
  }
  return { earlier, end };
}

function join(source: string, { width, height }: TextSize, next: TextPart): TextPart {
  const size = { width: Math.max(width, next.size.width), height: height + next.size.height };
  return { source: source + next.source, size, needed: false };
}

/** Room is kept for it until it comes near the screen. */
export function EarlierPart({ part, needed }: { part: TextPart; needed: boolean }) {
  const [seen, setSeen] = useState(false);
  const { place, built } = useBuiltNear(needed || part.needed || seen);
  useEffect(() => {
    // What is below may take less room than was thought.
    if (!built && place.current) {
      return watchEdge({ scroller: null, edge: place.current, range: 0 }, setSeen);
    }
  }, [built, place]);
  if (!built) return <div ref={place} className={styles.unbuilt} style={part.size} />;
  return inOrder(parseRepaired(part.source), (node) => <MarkdownBlock node={node} />);
}
