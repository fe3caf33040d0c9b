import { type RefObject, useEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { scrollerOf } from '../../../motion/scroll_follow';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** The `ref` of the page's end: as it comes near, older events are loaded, until they fill the screen. */
export function useOlderEvents(
  controller: ProjectTaskDetailController,
): RefObject<HTMLDivElement | null> {
  const end = useRef<HTMLDivElement>(null);
  const hasMore = useValue(controller.snapshot)?.nextCursor !== undefined;
  // With every page that has come, the end is looked at anew.
  const isLoading = useValue(controller.loadingMore);
  useEffect(() => {
    const scroller = end.current && scrollerOf(end.current);
    if (!end.current || !scroller || !hasMore || isLoading) return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && void controller.moreEvents(),
      { root: scroller, rootMargin: '200px' },
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [controller, hasMore, isLoading]);
  return end;
}
