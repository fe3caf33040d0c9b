import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { ignoreTap } from '../../../motion/ignore_tap';
import { useMotionReduce } from '../../../motion/motion_scope';
import { isOutOfReach } from '../../../motion/pages/out_of_reach';
import styles from './context_menu.module.css';
import { ContextMenuLift } from './context_menu_lift';

/** Milliseconds until a resting finger squeezes the item, and until it opens the menu. */
const squeezeTime = 150;
const openTime = 500;
/** A finger that goes further than this is not pressing. */
const slop = 8;

/**
 * Opens a context menu for its content: by a long press, under which the content gives way a little, by the
 * mouse's second button or by the menu key.
 */
export function KelvoContextMenuPress({
  enabled = true,
  focusable = false,
  className = '',
  onOpen,
  children,
}: {
  enabled?: boolean;
  /** For content without a control: the keyboard reaches it, and Enter opens the menu, too. */
  focusable?: boolean;
  className?: string;
  /** `lift` is for `KelvoOverlays.showContextMenu`. */
  onOpen: (lift: ContextMenuLift) => void;
  children: ReactNode;
}) {
  const item = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const open = useEffectEvent(onOpen);
  useEffect(() => {
    const element = item.current;
    if (enabled && element) return watchPresses(element, () => open(new ContextMenuLift(element)));
  }, [enabled]);
  return (
    <div
      ref={item}
      className={`${styles.press} ${className}`}
      data-reduce={reduce || undefined}
      tabIndex={focusable ? 0 : undefined}
    >
      {children}
    </div>
  );
}

function watchPresses(item: HTMLElement, onOpen: () => void): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  let squeeze: ReturnType<typeof setTimeout> | undefined;
  let longPress: ReturnType<typeof setTimeout> | undefined;
  let cancelOpen = () => {};
  let start: PointerEvent | undefined;

  const release = () => {
    clearTimeout(squeeze);
    clearTimeout(longPress);
    cancelOpen();
    start = undefined;
    delete item.dataset.squeezed;
  };
  const open = () => {
    release();
    // The member has left the page with the finger still on it.
    if (!isOutOfReach(item)) onOpen();
  };
  const onDown = (event: PointerEvent) => {
    release();
    if (!event.isPrimary || event.pointerType === 'mouse') return;
    start = event;
    squeeze = setTimeout(() => {
      item.dataset.squeezed = '';
    }, squeezeTime);
    longPress = setTimeout(() => {
      // A page that was busy hears only with the next frame that the finger has gone on long ago.
      cancelOpen = afterFrame(() => {
        ignoreTap();
        open();
      });
    }, openTime);
  };
  const onMove = ({ clientX, clientY }: PointerEvent) => {
    if (start && Math.hypot(clientX - start.clientX, clientY - start.clientY) > slop) release();
  };
  const onContextMenu = (event: Event) => {
    // The browser may notice a long press before we do; its own menu must not come as well.
    event.preventDefault();
    open();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.target !== item) return;
    event.preventDefault();
    open();
  };

  item.addEventListener('keydown', onKeyDown, { signal });
  item.addEventListener('pointerdown', onDown, { signal });
  item.addEventListener('pointermove', onMove, { signal });
  item.addEventListener('pointerup', release, { signal });
  item.addEventListener('pointercancel', release, { signal });
  item.addEventListener('pointerleave', release, { signal });
  item.addEventListener('contextmenu', onContextMenu, { signal });
  return () => {
    release();
    // A reason spares the browser an error with its stack, for each message of a list.
    ending.abort('ended');
  };
}
