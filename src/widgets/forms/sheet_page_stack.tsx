import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useElementMotion, useTransitionEnd } from '../../motion/element_motion';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { usePopGuard } from '../../motion/pages/page_context';
import { useOverlayFrame } from '../overlays/overlay_frame';
import styles from './sheet_page_stack.module.css';
import { useOpenedFocus } from './use_opened_focus';

const heightTime = 250;
/** What stays free of the window's height; sheets of tablets float higher. */
const freeHeight = { phone: 40, pad: 160 };

/**
 * The pages inside one sheet, the first of which is there from the start and the last of which is seen. A further one
 * slides in over them; pages beneath keep their state. The way back leads through them before it closes the sheet.
 */
export function SheetPageStack({
  pages,
  onBack,
}: {
  pages: readonly ReactNode[];
  /** The member wants to leave the last page. */
  onBack: () => void;
}) {
  usePopGuard(pages.length === 1, onBack);
  const layers = useLayers(pages.length);
  const top = pages.length - 1;
  const frame = useOverlayFrame();
  const free = frame.top + frame.keyboard + (frame.pad ? freeHeight.pad : freeHeight.phone);
  const box = useRef<HTMLDivElement>(null);
  useHeightMotion(box, pages.length);
  return (
    <div ref={box} className={styles.stack} style={{ maxHeight: Math.max(0, frame.height - free) }}>
      {[...layers.open, ...layers.leaving].map((id, depth) => (
        <Layer
          key={id}
          place={depth === top ? 'top' : depth < top ? 'under' : 'left'}
          enters={depth > 0}
          onGone={() => layers.remove(id)}
        >
          {pages[depth]}
        </Layer>
      ))}
    </div>
  );
}

/** Gives each page an id of its own, also when one is opened while its predecessor is still leaving. */
function useLayers(count: number) {
  const [open, setOpen] = useState<readonly number[]>(() => [...Array(count).keys()]);
  const [leaving, setLeaving] = useState<readonly number[]>([]);
  if (count > open.length) {
    const next = Math.max(...open, ...leaving) + 1;
    const added = [...Array(count - open.length).keys()].map((index) => next + index);
    setOpen([...open, ...added]);
  } else if (count < open.length) {
    setOpen(open.slice(0, count));
    setLeaving([...leaving, ...open.slice(count)]);
  }
  const remove = (id: number) => setLeaving((all) => all.filter((other) => other !== id));
  return { open, leaving, remove };
}

function Layer({
  place,
  enters,
  onGone,
  children,
}: {
  place: 'top' | 'under' | 'left';
  enters: boolean;
  onGone: () => void;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const left = place === 'left';
  // One that is leaving is given nothing any more.
  const [content, setContent] = useState(children);
  if (!left && content !== children) setContent(children);
  useTransitionEnd(element, left, onGone);
  useOpenedFocus(element, enters && !left);
  return (
    <div
      ref={element}
      className={styles.layer}
      inert={place !== 'top'}
      tabIndex={-1}
      data-place={place}
      data-enters={enters || undefined}
      data-reduce={reduce || undefined}
    >
      {left ? content : children}
    </div>
  );
}

/** The sheet grows and shrinks from page to page; within a page it just follows its content. */
function useHeightMotion(box: React.RefObject<HTMLDivElement | null>, depth: number) {
  const height = useRef<number>(undefined);
  const running = useRef<Animation>(undefined);
  const { reduce, muted, play } = useElementMotion(box);
  useEffect(() => {
    if (!box.current) return;
    const observer = new ResizeObserver(([entry]) => {
      height.current = entry?.contentRect.height;
    });
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [box]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another depth begins a motion.
  useLayoutEffect(() => {
    const from = height.current;
    if (from === undefined || reduce || muted.value) return;
    running.current?.cancel();
    const to = box.current?.offsetHeight;
    running.current = play([{ height: `${from}px` }, { height: `${to}px` }], {
      duration: heightTime,
      easing: MotionTokens.glide.css,
    });
  }, [depth]);
}
