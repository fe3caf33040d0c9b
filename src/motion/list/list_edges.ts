import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import type { Unsubscribe } from '../../core/notifier';
import { scrollerOf } from '../scroll_follow';

interface ListEdge {
  readonly scroller: HTMLElement | null;
  /** Stands at an end of the list. */
  readonly edge: HTMLElement;
  /** How far from what is on screen the edge still counts as near. */
  readonly range: number;
}

/** Tells whether the edge is near, at first and whenever that changes. */
export function watchEdge(
  { scroller, edge, range }: ListEdge,
  onChange: (near: boolean) => void,
): Unsubscribe {
  const watch = new IntersectionObserver(
    // A busy device tells of several changes at once: the last one holds.
    (changes) => onChange(changes.at(-1)?.isIntersecting === true),
    { root: scroller, rootMargin: `${range}px 0px` },
  );
  watch.observe(edge);
  return () => watch.disconnect();
}

/** Loads more when the edge comes near, and again for as long as what came leaves it there. */
export function loadAtEdge(at: ListEdge, load: () => Promise<boolean>): Unsubscribe {
  let ended = false;
  let stop = () => {};
  const watch = () => {
    stop = watchEdge(at, async (near) => {
      if (!near || !(await load()) || ended) return;
      stop();
      watch();
    });
  };
  watch();
  return () => {
    ended = true;
    stop();
  };
}

/** The `ref` of a list's end: `load` runs when it comes near the screen, and again after each page that leaves it there. */
export function useLoadAtEnd(
  load: () => void,
  {
    loaded,
    rests = false,
    range = 250,
  }: {
    /** Another one with each page that has come. */
    loaded?: unknown;
    /** There is nothing to ask for just now. */
    rests?: boolean;
    range?: number;
  },
): RefObject<HTMLDivElement | null> {
  const end = useRef<HTMLDivElement>(null);
  const loadNow = useEffectEvent(load);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer tells whether the end is still near.
  useEffect(() => {
    const { current: edge } = end;
    if (!edge || rests) return;
    return watchEdge({ scroller: scrollerOf(edge), edge, range }, (near) => near && loadNow());
  }, [loaded, rests, range]);
  return end;
}
