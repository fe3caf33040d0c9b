/*
 * Sends a reminder through `onNudge` and then holds the button back for a while. `nudgeOf` judges
 * from the wrap-up, the local `blockedUntil` and the sending flag whether a reminder counts as
 * sent; `useReached` tells when that pause has run out. A press goes through `send`, which records
 * the next pause before it reports how the request went.
 */
import { useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useIsShown } from '../../../core/use_is_shown';
import { retryAfterOf } from '../../../data/api/mission_api';
import type { MissionWrapupInfo } from '../../../protocol/mission';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useReached } from '../clock/use_elapsed';
import { useWorkClock } from '../clock/use_work_clock';
import * as ProjectFlowText from '../rules/project_flow_text';
import { ActPill } from './act_pill';

const labels = ['催收口', '已催'] as const;

/** Reminds the coordinator to wrap a mission up; after a reminder, whoever sent it, not again for a minute. */
export function ProjectNudgeButton({
  wrapup,
  coordinatorName,
  onNudge,
}: {
  wrapup: MissionWrapupInfo;
  coordinatorName: string;
  onNudge: () => Promise<unknown>;
}) {
  const clock = useWorkClock();
  const reports = useReports();
  const isShown = useIsShown();
  // Read once, on the first render, and not moved on by later ones; the end of a pause is noticed
  // through `useReached` instead.
  const [now] = useState(() => clock.nowMs());
  const [isSending, setSending] = useState(false);
  // Known only here, so the pause holds even before a wrap-up that includes the new reminder
  // arrives.
  const [blockedUntil, setBlockedUntil] = useState<number>();
  const nudge = ProjectFlowText.nudgeOf(wrapup, { blockedUntil, isSending, now });
  const isPauseOver = useReached(nudge.state === 'sent' ? nudge.until : undefined);
  const isPaused = nudge.state === 'sent' && !isPauseOver;
  const send = async () => {
    setSending(true);
    // A rejection becomes a value, so both outcomes share the steps below. An empty reason is
    // replaced by an `Error`, or it would pass for success.
    const error = await onNudge().then(
      () => undefined,
      (reason: unknown) => reason ?? new Error(),
    );
    // The button may have gone during the request; then neither state nor report is touched.
    if (!isShown()) return;
    setSending(false);
    // Taken after the answer, so a slow request doesn't eat into the pause.
    const sentAt = clock.nowMs();
    setBlockedUntil(
      error
        ? ProjectFlowText.nudgeBlockedUntil(error, sentAt)
        : sentAt + ProjectFlowText.nudgePause,
    );
    if (error) reports.failed(failText(error));
    else reports.done(`已催${coordinatorName}收口`);
  };
  return (
    <ActPill
      label={labels[isPaused ? 1 : 0]}
      labels={labels}
      busy={isSending}
      data-testid="project-nudge"
      onClick={isPaused ? undefined : () => void send()}
    />
  );
}

function failText(error: unknown): string {
  // Only an API error that carries a retry time means the reminder came too soon; other failures
  // give their own reason.
  if (error instanceof KelvoApiError && retryAfterOf(error) !== undefined) {
    return '刚催过，过 1 分钟再催';
  }
  const reason = FailText.apiMessage(error) ?? '网络或服务器暂时不可用，请稍后重试';
  return `没能催收口：${reason}`;
}
