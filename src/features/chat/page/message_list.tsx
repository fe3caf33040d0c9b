/*
 * Draws the conversation as a scrolling list and decides how much of it is built. Row keys are cut
 * into blocks; while nobody has moved the list, only the blocks its screen needs are drawn, below
 * an empty box with the guessed height of the rest. Two flags, settled and moved, widen that
 * choice and never go back. The layout effects run before the browser paints, and their order
 * counts: set the flags, attach scroll and shift to the elements, then settle them. The later
 * effects watch the edges, to load history and keep scroll.contentAbove up to date.
 */
import {
  startTransition,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useValue } from '../../../core/use_value';
import { loadAtEdge, watchEdge } from '../../../motion/list/list_edges';
import { useMotionMute, useMotionReduce } from '../../../motion/motion_scope';
import { TextRoomContext } from '../../../widgets/markdown/text_parts';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { ChatViewController } from '../model/chat_view_controller';
import { ListBlock, usualHeight } from './list_block';
import { leastHeightOf } from './list_row';
import type { ListScroll } from './list_scroll';
import { ListShift } from './list_shift';
import styles from './message_list.module.css';
import { blocksNow, cutIntoBlocks, endBlocksFrom, type RowBlock } from './row_blocks';
import { TopRow } from './top_row';

/** History is asked for this close to an end of the list. */
const pagingRange = 60;

/** The rows of the conversation. They are built block by block as they come near what is on screen. */
export function MessageList({
  chat,
  scroll,
  wanted,
  hidden,
}: {
  chat: ChatViewController;
  scroll: ListScroll;
  /** The key of a row to build, however far away. */
  wanted: string | undefined;
  /**
   * Sets only an attribute: the rows stay mounted, so MessageLocator can go on finding its place
   * among them.
   */
  hidden: boolean;
}) {
  const keys = useValue(chat.keys);
  const blocks = useBlocks(chat, keys);
  const [shift] = useState(() => new ListShift(chat, scroll));
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const top = useRef<HTMLDivElement>(null);
  const rest = useRef<HTMLDivElement>(null);
  const end = useRef<HTMLDivElement>(null);
  const { pad, width, height } = useOverlayFrame();
  // Taken once, at the first render, so the context hands on the same object even when the frame
  // changes later. A frame 400 wide gives a width of 300.
  const [textRoom] = useState({ width: width * 0.75, height: height + scroll.startOffset });
  const [moved, setMoved] = useState(false);
  useEffect(() => scroll.onceMoved(() => startTransition(() => setMoved(true))), [scroll]);
  const inWindow = useValue(chat.inWindow);
  // Set while rendering, so React renders again before anything is shown; the check of moved keeps
  // this from repeating forever. A window into the history or a wanted row may lie far from the
  // newest end, where the blocks of the last screen are not enough.
  if (!moved && (inWindow || wanted !== undefined)) setMoved(true);
  // Sums the least heights, so it errs towards too many blocks. For a height of 700 and blocks of
  // four rows of 50, it picks the last four blocks, 800 in all. It is 0 when every block is
  // needed.
  const screenFrom = endBlocksFrom(blocks, height + scroll.startOffset, (key) =>
    leastHeightOf(chat, key),
  );
  const [settled, setSettled] = useState(false);
  const { restRows, shown } = blocksNow(blocks, { screenFrom, settled, moved, wanted });
  const { metrics } = useOverlayHost();
  const reduce = useMotionReduce();
  const mute = useMotionMute();

  useLayoutEffect(() => {
    scroll.still = reduce || mute;
    shift.reduce = reduce;
    shift.mute = mute;
  }, [scroll, shift, reduce, mute]);
  useLayoutEffect(() => {
    if (!scroller.current || !list.current) return;
    const stops = [scroll.attach(scroller.current), shift.attach(list.current)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [scroll, shift]);
  // In the first pass the effect above has already attached both. Later it runs with each new
  // array of keys, before the rows are painted.
  useLayoutEffect(() => {
    if (keys.length === 0) return;
    scroll.settle();
    shift.settle();
  }, [scroll, shift, keys]);

  const isEmpty = keys.length === 0;
  // Reads the latest screenFrom without making the effect below depend on it: that one should run
  // when the list stops being empty, not whenever the blocks change.
  const onFirstRows = useEffectEvent(() => {
    // More than the screen holds: known before the browser has laid it out. Only few rows must be measured.
    scroll.contentAbove.value = screenFrom > 0 || scroll.wayUp > 2;
  });
  useLayoutEffect(() => {
    if (isEmpty) return;
    onFirstRows();
    return afterFrame(() => setSettled(true));
  }, [isEmpty]);
  const hasRest = restRows > 0;
  // Before settled, the upper half of the screen is left out on purpose and the box may be in
  // view; watching sooner would build all the rest at once. When moved is set, the box goes and
  // the watching ends with it.
  useEffect(() => {
    if (!settled || !hasRest || !rest.current) return;
    // The rows on screen may take less room than was thought.
    const fill = (near: boolean) => near && setMoved(true);
    return watchEdge({ scroller: scroller.current, edge: rest.current, range: 0 }, fill);
  }, [settled, hasRest]);
  useEffect(() => {
    if (isEmpty) scroll.contentAbove.value = false;
    if (isEmpty || !scroller.current || !top.current || !end.current) return;
    const oldest = { scroller: scroller.current, edge: top.current };
    const stops = [
      watchEdge({ ...oldest, range: 0 }, (near) => {
        // Near the top means nothing above, so near as true with contentAbove as false is already
        // right.
        if (near === !scroll.contentAbove.value) return;
        // Under another page nothing is near.
        if (near || oldest.scroller.checkVisibility()) scroll.contentAbove.value = !near;
      }),
      loadAtEdge({ ...oldest, range: pagingRange }, () => chat.history.loadOlderIfNeeded()),
    ];
    if (inWindow) {
      const newest = { scroller: scroller.current, edge: end.current };
      stops.push(
        loadAtEdge({ ...newest, range: pagingRange }, () => chat.history.loadNewerIfNeeded()),
      );
    }
    return () => {
      for (const stop of stops) stop();
    };
  }, [chat, scroll, isEmpty, inWindow]);

  // The blocks leave this key out, so its row is drawn apart from them. Without such a key the
  // value is false or undefined, and nothing is drawn.
  const topKey = keys[0]?.startsWith('top-') && keys[0];
  return (
    <div
      ref={scroller}
      className={styles.scroller}
      data-hidden={hidden || undefined}
      data-testid="chat-list"
      onTouchMove={() => {
        // Who reads does not write.
        if (metrics.value.keyboard > 0) (document.activeElement as HTMLElement | null)?.blur();
      }}
    >
      <div
        ref={list}
        className={styles.list}
        data-pad={pad || undefined}
        data-unmoved={!moved || undefined}
      >
        <div ref={top} className={styles.edge} />
        {topKey && <TopRow chat={chat} atEnd={topKey === 'top-end'} />}
        {hasRest && <div ref={rest} style={{ height: restRows * usualHeight }} />}
        <TextRoomContext value={textRoom}>
          {shown.map(({ block, needed }) => (
            <ListBlock key={block.id} block={block} chat={chat} shift={shift} needed={needed} />
          ))}
        </TextRoomContext>
        <div ref={end} />
      </div>
    </div>
  );
}

/**
 * Hands the last blocks to the next cut, so that unchanged ones stay the same objects. Keys are
 * compared by identity: an array changed in place would go unnoticed. The state is set while
 * rendering, which ends because the next pass finds the same keys.
 */
function useBlocks(chat: ChatViewController, keys: readonly string[]): readonly RowBlock[] {
  const [last, setLast] = useState(() => ({
    keys,
    blocks: cutIntoBlocks(keys, [], (key) => chat.viewIdOf(key)),
  }));
  if (last.keys === keys) return last.blocks;
  const blocks = cutIntoBlocks(keys, last.blocks, (key) => chat.viewIdOf(key));
  setLast({ keys, blocks });
  return blocks;
}
