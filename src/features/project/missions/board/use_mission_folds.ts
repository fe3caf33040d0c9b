import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { ProjectLaneState } from '../../../../data/projects/lanes/lane_state';
import type { MissionLanes } from '../../../../data/projects/lanes/mission_lanes';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { ProjectLaneFolds } from '../../detail/project_lane_folds';

/** Room for four columns. */
const wide = 668;
const mostOpen = 2;

/**
 * Opens the missions of a board that the member left open the last time. Those that nobody has ever touched are open
 * where few of them have much room and something goes on.
 */
export function useMissionFolds(
  { lanes: { missions }, folds }: ProjectDetailController,
  state: ProjectLaneState,
  board: RefObject<HTMLElement | null>,
): (missionId: string) => void {
  const met = useRef<ReadonlySet<string>>(new Set());
  const { missionLanes } = state;
  const meet = useEffectEvent(() => {
    const unknown = missionLanes.filter(({ head }) => !met.current.has(head.missionId));
    if (unknown.length === 0) return;
    met.current = new Set([...met.current, ...unknown.map(({ head }) => head.missionId)]);
    if (missionLanes.length > mostOpen || (board.current?.clientWidth ?? 0) < wide) return;
    for (const { head } of unknown) {
      const { missionId, counts } = head;
      const isUntouched = folds.isOpen(missionId) === undefined;
      if (isUntouched && counts.inProgress > 0) missions.openByDefault(missionId);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there are other missions
  useLayoutEffect(() => meet(), [missionLanes]);
  useEffect(() => forgetEnded(state, folds), [state, folds]);
  useEffect(() => {
    let isOver = false;
    void folds.load().then((left) => {
      if (!isOver) recall(missions, left, folds);
    });
    return () => {
      isOver = true;
      missions.forgetDefaultOpened();
    };
  }, [missions, folds]);
  return (missionId) => {
    const opens = !missions.isOpen(missionId);
    folds.put(missionId, opens);
    if (opens) missions.open(missionId);
    else missions.close(missionId);
  };
}

/** What was left may become known only after the board has come. */
function recall(missions: MissionLanes, leftOpen: readonly string[], folds: ProjectLaneFolds) {
  for (const id of leftOpen) if (!missions.isOpen(id)) missions.open(id);
  for (const id of missions.allOpen) if (folds.isOpen(id) === false) missions.close(id);
}

function forgetEnded(state: ProjectLaneState, folds: ProjectLaneFolds): void {
  const { loaded, loading, byMission, missionCursor, missionLanes, gone } = state;
  if (!loaded || loading || !byMission) return;
  if (missionCursor === undefined)
    folds.keep(new Set(missionLanes.map((one) => one.head.missionId)));
  folds.drop(gone);
}
