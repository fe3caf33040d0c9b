import { useRead, useValue } from '../../../../core/use_value';
import * as ProjectMissionLogic from '../project_mission_logic';
import type { MissionDetailController } from './mission_detail_controller';

/** Whether the mission goes on and the member may end it, and with that also decide how it is carried out. */
export function useMayEnd({ detail, home, memberId, ownsAgent }: MissionDetailController): boolean {
  const mission = useValue(detail)?.mission;
  const govern = useRead(home, (home) => home.value?.me.govern ?? false);
  const owns = useValue(ownsAgent);
  if (mission?.status !== 'active') return false;
  const ownsCoordinator = owns(mission.coordinatorAgentId);
  return ProjectMissionLogic.canCancel(mission, { myId: memberId, govern, ownsCoordinator });
}
