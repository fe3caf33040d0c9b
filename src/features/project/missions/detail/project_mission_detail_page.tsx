/*
 * Puts together the page of one mission and picks between its three states: failed, loading and
 * loaded. The controller owns the data, the acts work on that same controller, and the sections
 * receive both once a detail is there. A load that failed replaces the content, while a refresh
 * that failed leaves it standing and is told by a toast.
 */
import { useEffect } from 'react';
import { useValue } from '../../../../core/use_value';
import { SkeletonSwap } from '../../../../motion/skeleton';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { useToast } from '../../../../widgets/overlays/overlay_context';
import { ContactsNavScaffold } from '../../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../../../widgets/pages/page_banner';
import { useOwnWorkClock, WorkClockContext } from '../../clock/use_work_clock';
import type { ProjectMissionToOpen } from '../../project_opener';
import { DetailSkeleton } from '../../task/task_skeleton';
import { MissionSections } from './mission_sections';
import { useMissionActs } from './use_mission_acts';
import { useMissionController } from './use_mission_controller';

/** One mission with everything that belongs to it. */
export function ProjectMissionDetailPage({ projectId, missionId }: ProjectMissionToOpen) {
  const controller = useMissionController(projectId, missionId);
  const acts = useMissionActs(controller);
  const detail = useValue(controller.detail);
  const failed = useValue(controller.failed);
  const toast = useToast();
  // The arrow returns what listen returns, so React runs it as the cleanup; adding braces without
  // a return would leave old listeners in place and show a toast more than once.
  useEffect(
    () =>
      controller.refreshFailed.listen(() =>
        toast.show('alert', 'Mission 没能刷新，当前显示的是上次载入的内容', { failed: true }),
      ),
    [controller, toast],
  );
  // One clock is provided above everything on the page, so whatever reads it below shares the same
  // time. The failure is tested before the detail: if both are set, the failure is what shows.
  return (
    <WorkClockContext value={useOwnWorkClock()}>
      <ContactsNavScaffold title="Mission 详情" titleAlways grouped banner={<PageBanner />}>
        {failed ? (
          <ContactsStateZone
            failed
            icon={<KelvoLineIcon kind="alert" size={26} />}
            title="这个 Mission 没能载入"
            text="它可能已经对你不可见，或者网络暂时不可用。"
            top={64}
            data-testid="mission-detail-fail"
            onRetry={() => controller.reload()}
          />
        ) : (
          <SkeletonSwap
            loading={!detail}
            skeleton={
              <DetailSkeleton
                label="正在载入 Mission…"
                head={[40, 90]}
                cards={[
                  [40, 70, 40],
                  [30, 90, 80],
                ]}
              />
            }
          >
            {detail && <MissionSections controller={controller} detail={detail} acts={acts} />}
          </SkeletonSwap>
        )}
      </ContactsNavScaffold>
    </WorkClockContext>
  );
}
