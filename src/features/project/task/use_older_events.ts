import type { RefObject } from 'react';
import { useValue } from '../../../core/use_value';
import { useLoadAtEnd } from '../../../motion/list/list_edges';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** The `ref` of the page's end: as it comes near, older events are loaded, until they fill the screen. */
export function useOlderEvents(
  controller: ProjectTaskDetailController,
): RefObject<HTMLDivElement | null> {
  const hasMore = useValue(controller.snapshot)?.nextCursor !== undefined;
  const isLoading = useValue(controller.loadingMore);
  return useLoadAtEnd(() => void controller.moreEvents(), {
    rests: !hasMore || isLoading,
    range: 200,
  });
}
