import { useIsShown } from '../../../../core/use_is_shown';
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import { useReports } from '../../../../widgets/overlays/use_reports';
import * as ProjectMissionCancel from '../project_mission_cancel';
import { useConfirmMissionCancel } from '../project_mission_confirm';
import type { MissionDetailController } from './mission_detail_controller';

/** What the member can do to the mission on a page. Each tells by itself how it went. */
export interface MissionActs {
  cancel(): Promise<void>;
  /** Lets its tasks run as a swarm, or no longer. */
  toggleSwarm(): Promise<void>;
}

export function useMissionActs(controller: MissionDetailController): MissionActs {
  const { projectId, missionId, repository, detail, cancelling, swarmAsked } = controller;
  const news = useProvider(DataProviders.projectNews);
  const confirm = useConfirmMissionCancel();
  const reports = useReports();
  const isShown = useIsShown();
  /** The mission is not what it was: whoever else shows it should know too. */
  const tellFailure = ({ text, refresh }: ProjectMissionCancel.MissionCancelFail) => {
    reports.failed(text);
    if (refresh) news.enqueue(projectId, 'mission_changed');
  };
  const isActive = () => detail.value?.mission.status === 'active';
  return {
    cancel: async () => {
      if (!detail.value || !isActive() || cancelling.value) return;
      const isSure = await confirm(detail.value, controller.personOf.value);
      if (!isSure || !isShown() || cancelling.value) return;
      cancelling.value = true;
      const fail = await repository
        .cancelMission(missionId)
        .then(() => undefined, ProjectMissionCancel.cancelFail);
      if (!isShown()) return;
      if (fail) tellFailure(fail);
      else reports.done('Mission 已取消，未完成任务已一并取消');
      if (!fail || fail.refresh) await controller.reload();
      // Else the button is about to leave, and stays locked until then.
      if (isActive()) cancelling.value = false;
    },

    toggleSwarm: async () => {
      if (!detail.value || !isActive() || swarmAsked.value !== undefined || cancelling.value)
        return;
      const target = !detail.value.mission.swarm;
      swarmAsked.value = target;
      try {
        await repository.setMissionSwarm(missionId, target);
        await controller.reload();
      } catch (error) {
        if (isShown()) tellFailure(ProjectMissionCancel.swarmFail(error));
      }
      swarmAsked.value = undefined;
    },
  };
}
