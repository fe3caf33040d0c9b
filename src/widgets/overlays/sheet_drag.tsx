import {
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { followDriver } from '../../motion/follow_driver';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { usePage } from '../../motion/pages/page_context';
import { watchDrag } from '../../motion/pointer_drag';
import { useDriver } from '../../motion/use_driver';
import { useToast } from './overlay_context';
import { useOverlayFrame } from './overlay_frame';
import styles from './sheet.module.css';

const returnTime = 250;
/** A sheet that is released further down than this part of its height closes. */
const closingPart = 0.3;
/** So does one that is flicked faster than this, in pixels a second. */
const closingVelocity = 500;

/**
 * Stands `bottom` above the lower edge of the screen and is dragged down to close its page. Toasts float above
 * it meanwhile.
 */
export function SheetDrag({
  bottom,
  side,
  top,
  maxWidth,
  closingDistance,
  children,
}: {
  bottom: number;
  /** The space that stays free to the left and right. */
  side: number;
  /** The space that stays free above. */
  top: number;
  maxWidth?: number;
  /** How far down, in pixels, a release closes it; unless given, that goes by its height. */
  closingDistance?: number;
  children: ReactNode;
}) {
  const sheet = useRef<HTMLDivElement>(null);
  const page = usePage();
  const reduce = useMotionReduce();
  const { left, right } = useOverlayFrame();
  /** How far down the sheet is, in pixels. */
  const offset = useDriver({ duration: returnTime });
  const goBack = () => void offset.animateTo(0, reduce ? 0 : returnTime, MotionTokens.quint);
  const release = useEffectEvent((velocity: number) => {
    const enough = closingDistance ?? closingPart * (sheet.current?.offsetHeight ?? 0);
    const closes = offset.value > enough || velocity > closingVelocity;
    if (!closes || !page?.maybePop()) goBack();
  });
  const cancel = useEffectEvent(goBack);

  useLayoutEffect(() => {
    const element = sheet.current;
    if (!element) return;
    const stopFollowing = followDriver(offset, (v) => [[element, { translate: `0 ${v}px` }]]);
    let from = 0;
    const stopWatching = watchDrag(
      element,
      { axis: 'y', ignores: (down) => isOwnMatter(down, element) },
      {
        onStart: () => {
          offset.stop();
          from = offset.value;
        },
        onMove: (distance) => {
          offset.value = Math.max(0, from + distance);
        },
        onEnd: (velocity) => release(velocity),
        onCancel: () => cancel(),
      },
    );
    return () => {
      stopWatching();
      stopFollowing();
    };
  }, [offset]);
  useToastLift(sheet, bottom);

  return (
    <div
      ref={sheet}
      className={styles.drag}
      style={{
        // In the middle, and clear of cut-outs.
        width: `calc(100% - ${2 * Math.max(side, left, right)}px)`,
        maxWidth,
        maxHeight: `calc(100% - ${top + bottom}px)`,
        marginBottom: bottom,
      }}
    >
      {children}
    </div>
  );
}

/** Keeps toasts above the sheet until its page is closed. */
function useToastLift(sheet: RefObject<HTMLElement | null>, bottom: number) {
  const toast = useToast();
  const page = usePage();
  useEffect(() => {
    const element = sheet.current;
    if (!element) return;
    const cover = toast.cover();
    const observer = new ResizeObserver(() => cover.rise(element.offsetHeight + bottom));
    const end = () => {
      observer.disconnect();
      cover.end();
    };
    observer.observe(element);
    void page?.result.then(end);
    return end;
  }, [sheet, bottom, toast, page]);
}

/** Whether what is under the pointer uses the drag itself: a list that scrolls, or text to select. */
function isOwnMatter({ target, pointerType }: PointerEvent, element: HTMLElement): boolean {
  if (pointerType === 'mouse' && (target as Element).closest('input, textarea')) return true;
  for (let at = target as Element | null; at && at !== element; at = at.parentElement) {
    const scrolls = at.scrollHeight > at.clientHeight + 1;
    if (scrolls && /auto|scroll/.test(getComputedStyle(at).overflowY)) return true;
  }
  return false;
}
