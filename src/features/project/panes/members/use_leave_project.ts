/*
 * Confirms and carries out the member's own leaving, and exposes how far it has come. `phase` runs
 * from 'in' over 'leaving' to 'left', and back to 'in' on failure; a ref bars a second run
 * meanwhile.
 */
import { useEffect, useRef, useState } from 'react';
import * as FailText from '../../../../core/fail_text';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import * as MemberText from './member_text';

/** Takes the member out of the project; its page stays. */
export function useLeaveProject(controller: ProjectDetailController) {
  const { home } = controller;
  const { memberId } = useProvider(DataProviders.authStore).value;
  const overlays = useOverlays();
  const reports = useReports();
  const [phase, setPhase] = useState<'in' | 'leaving' | 'left'>('in');
  // A ref, because it changes at once: a second tap before the next render would still see the old
  // state and open another dialog.
  const isAsking = useRef(false);
  const isMember = useValue(home)?.me.member;
  // When `home` turns to non-member while the phase is 'left', the phase returns to 'in'.
  // Otherwise somebody added again would find the way out still hidden.
  useEffect(() => {
    // From here on the project itself tells; somebody may add the member again.
    if (!isMember) setPhase((now) => (now === 'left' ? 'in' : now));
  }, [isMember]);
  const leave = async () => {
    const project = home.value?.project;
    if (!project || !memberId || isAsking.current) return;
    isAsking.current = true;
    const isSure = await overlays.confirmDanger({
      title: MemberText.leaveTitle(project.name),
      message: MemberText.leaveMessage,
      confirmLabel: '退出项目',
    });
    if (isSure) {
      setPhase('leaving');
      try {
        await controller.leave(memberId);
        setPhase('left');
        reports.done('已退出项目');
      } catch (error) {
        setPhase('in');
        reports.failed(FailText.apiMessage(error) ?? '没能退出项目，请检查网络后重试');
      }
    }
    // Reached after a refusal, a success and a failed leave alike, since the error is caught
    // above.
    isAsking.current = false;
  };
  return { leave, isLeaving: phase === 'leaving', hasLeft: phase === 'left' };
}
