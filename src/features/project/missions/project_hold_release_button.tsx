import { useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useIsShown } from '../../../core/use_is_shown';
import { useBusyGrace } from '../../../motion/busy_grace';
import type { ProjectTaskReleaseResult } from '../../../protocol/project_task';
import { useReports } from '../../../widgets/overlays/use_reports';
import * as ProjectHoldText from '../rules/project_hold_text';
import { TaskActRow } from '../task/sections/task_act_row';
import { ActPill } from './act_pill';

/** Lets the tasks begin that a held one keeps waiting. */
export function ProjectHoldReleaseButton({
  onRelease,
  titleOf,
  onGone,
  row = false,
}: {
  onRelease: () => Promise<ProjectTaskReleaseResult>;
  /** Of a task that may begin now. */
  titleOf: (taskId: string) => string | undefined;
  /** Nothing is held any more: what is shown should be loaded again. */
  onGone: () => void;
  /** As a row of a section. */
  row?: boolean;
}) {
  const [busy, setBusy] = useState(false);
  const spins = useBusyGrace(busy);
  const isShown = useIsShown();
  const reports = useReports();
  const release = async () => {
    if (busy) return;
    setBusy(true);
    try {
      const { releasedDownstream } = await onRelease();
      // The button may have gone with the hold. If not, it stays busy until it does.
      reports.done(ProjectHoldText.releasedToast(releasedDownstream, titleOf));
    } catch (error) {
      if (!isShown()) return;
      setBusy(false);
      const { isGone, text } = releaseFailOf(error);
      reports.failed(text);
      if (isGone) onGone();
    }
  };
  if (!row) {
    return (
      <ActPill
        label="放行"
        busy={busy}
        data-testid="project-release"
        onClick={() => void release()}
      />
    );
  }
  return (
    <TaskActRow
      icon="ok"
      label="放行"
      strong
      topDivider={false}
      busy={spins}
      data-testid="project-release-row"
      onClick={() => void release()}
    />
  );
}

function releaseFailOf(error: unknown): { readonly isGone: boolean; readonly text: string } {
  const message = FailText.apiMessage(error);
  if (error instanceof KelvoApiError && error.status === 400) {
    return { isGone: true, text: message ?? '没能放行：这张单已经不在等放行' };
  }
  return {
    isGone: false,
    text: `没能放行：${message ?? '网络或服务器暂时不可用，请稍后重试'}`,
  };
}
