import type { MissionDetail } from '../../../../protocol/mission';
import type { MissionDetailController } from './mission_detail_controller';

/** What each part of a mission's page is given. */
export interface MissionPartProps {
  readonly controller: MissionDetailController;
  readonly detail: MissionDetail;
}
