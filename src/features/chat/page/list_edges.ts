import type { Unsubscribe } from '../../../core/notifier';

interface ListEdge {
  readonly scroller: HTMLElement;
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
