import { useEffect, useEffectEvent, useRef } from 'react';
import { KelvoListTail } from './list_tail';

/** The end of a list that has more: asks for it whenever it comes near the screen. */
export function MoreTail({
  loaded,
  failed,
  onMore,
  onRetry,
}: {
  /** Another one when something has been loaded: the end may still be on screen then. */
  loaded: unknown;
  failed: boolean;
  onMore: () => void;
  onRetry: () => void;
}) {
  const tail = useRef<HTMLDivElement>(null);
  const more = useEffectEvent(onMore);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer tells whether the end is still near.
  useEffect(() => {
    if (!tail.current || failed) return;
    const watch = new IntersectionObserver(([entry]) => entry?.isIntersecting && more(), {
      scrollMargin: '250px',
    });
    watch.observe(tail.current);
    return () => watch.disconnect();
  }, [loaded, failed]);
  return (
    <div ref={tail}>
      <KelvoListTail failed={failed} onRetry={onRetry} />
    </div>
  );
}
