import { useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { laneOf, type ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../data/projects/lanes/lane_store';
import { useReportMoreFail } from '../../../widgets/rows/project_lane_more';

/** Whether the board shows its cancelled tasks, which are loaded when the member first unfolds them. */
export function useCancelledFold(lanes: ProjectLaneStore, state: ProjectLaneState) {
  const lane = laneOf(state, 'cancelled');
  const [unfolded, setUnfolded] = useState(state.query.status === 'cancelled');
  const isShown = useIsShown();
  const reportFail = useReportMoreFail();
  // After everything was loaded again, the lane may be empty and folded once more.
  const open = unfolded && lane !== undefined && (lane.opened || lane.loadingMore);
  const toggle = async () => {
    setUnfolded(!open);
    if (open || !lane || lane.opened) return;
    if ((await lanes.pages.more(lane)) || !isShown()) return;
    setUnfolded(false);
    reportFail();
  };
  return { open, toggle: () => void toggle() };
}
