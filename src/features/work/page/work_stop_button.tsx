/*
 * Shows a stop button for as long as the controller's stop state is not hidden. The outer
 * component lets it come and go; the inner one asks for confirmation, calls the controller and
 * reports the failure it returns.
 */
import { useIsShown } from '../../../core/use_is_shown';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { ExitHold } from '../../../motion/exit_out';
import { Pressable } from '../../../motion/pressable';
import { useChanges } from '../../../motion/use_changes';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import type { WorkStatusController, WorkStopState } from '../model/work_status_controller';
import { StopGlyph } from '../rows/stop_glyph';
import styles from './work_stop_button.module.css';

/** Stops the agent's work, if the member confirms it. There only while the agent works. */
export function WorkStopButton({ work }: { work: WorkStatusController }) {
  const state = useValue(work.stopState);
  // Counts only turns to or from hidden: a button that is there from the first render does not
  // fade in, and a change to pending is no arrival.
  const hasComeOrGone = useChanges(state === 'hidden') > 0;
  // The capsule is given `shown`, not `state`, since `state` is already hidden while the old
  // button fades out.
  return (
    <ExitHold value={state === 'hidden' ? undefined : state} shape="fade">
      {(shown) => (
        <ArriveFade arrive={hasComeOrGone}>
          <StopCapsule work={work} state={shown} />
        </ArriveFade>
      )}
    </ExitHold>
  );
}

function StopCapsule({ work, state }: { work: WorkStatusController; state: WorkStopState }) {
  const overlays = useOverlays();
  const reports = useReports();
  const isPending = state === 'pending';
  // The button is disabled as soon as the stop is pending; the spinner waits for the grace, so
  // that a quick answer need not flash it.
  const isSlow = useBusyGrace(isPending);
  const isShown = useIsShown();
  // Each condition guards the next: if the member declines, or the button is no longer shown after
  // the dialog, `work.stop` is not called and `failure` is false, so nothing is reported.
  const stop = async () => {
    const isSure = await overlays.confirmCaution({
      title: `停止「${work.agentName}」的工作会话？`,
      message: '将中断正在执行的轮次，并清空该频道排队中的消息投递。',
      confirmLabel: '停止',
    });
    // What the member wanted to stop may have ended meanwhile.
    const failure = isSure && isShown() && (await work.stop());
    if (failure) reports.failed(failure);
  };
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.button}
      aria-label={isPending ? '停止中…' : '停止工作会话…'}
      disabled={isPending}
      onClick={() => void stop()}
    >
      <KelvoGlassSurface glassKind="regular" radius={22} className={styles.pane}>
        <BusyLabel busy={isSlow} indicator={<KelvoSpinLoader size={16} />}>
          <span className={styles.label}>
            <StopGlyph size={7} />
            停止
          </span>
        </BusyLabel>
      </KelvoGlassSurface>
    </Pressable>
  );
}
