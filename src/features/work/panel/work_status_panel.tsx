/*
 * Shows an agent's live work from a WorkStatusController: an info row, a body that is idle, a hint
 * or the streamed rows, and an offline note beside the scrolling part. The controller holds the
 * state, and each component here listens only to the values that it draws. For the rows this goes
 * one step further: the list follows the row keys, and each row follows its own notifier, so new
 * content in one row need not render the list. Retry and folding go back to the controller as
 * calls.
 */
import { type CSSProperties, memo, useEffect, useRef } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ExitHold } from '../../../motion/exit_out';
import { StaleDim } from '../../../motion/stale_dim';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { ObserveRowVm } from '../model/observe_rows';
import type { WorkStatusController } from '../model/work_status_controller';
import { ObserveRow } from '../rows/observe_row';
import { InfoRow } from './info_row';
import { keepPlace } from './row_scroll';
import { useFrameValue } from './use_frame_value';
import { WorkHint, WorkIdle } from './work_states';
import styles from './work_status_panel.module.css';

/** What an agent does now, row by row. `contentTop` is how far the top bar reaches down. */
export function WorkStatusPanel({
  work,
  contentTop,
}: {
  work: WorkStatusController;
  contentTop: number;
}) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // What keepPlace returns becomes the cleanup of the effect, so what it set up for one controller
  // is ended before it starts on the next.
  useEffect(() => {
    if (scroller.current && list.current) return keepPlace(scroller.current, list.current, work);
  }, [work]);
  const stale = useValue(work.stale);
  const { bottom } = useOverlayFrame();
  // The stylesheet reads these as custom properties, so they carry their unit: a contentTop of 56
  // becomes "56px". CSSProperties has no keys for custom properties, hence the cast below.
  const insets = { '--content-top': `${contentTop}px`, '--safe-bottom': `${bottom}px` };
  return (
    <div className={styles.panel} style={insets as CSSProperties}>
      <StaleDim stale={stale} className={styles.whole}>
        <div ref={scroller} className={styles.scroller}>
          <div ref={list} className={styles.list}>
            <InfoRow work={work} />
            <Body work={work} />
          </div>
        </div>
      </StaleDim>
      <OfflineNote work={work} />
    </div>
  );
}

/**
 * The hooks stand before the early returns, because React needs the same hooks in the same order
 * whichever mode the body is in.
 */
function Body({ work }: { work: WorkStatusController }) {
  const body = useValue(work.body);
  const generation = useValue(work.generation);
  // Rows fade in over what the member has seen in their place, or over the rows of a lost watch.
  const hasWaited = useBusyGrace(body.mode !== 'stream');
  if (body.mode === 'idle') return <WorkIdle />;
  if (body.mode === 'hint') return <WorkHint hint={body} onRetry={() => work.retry()} />;
  return (
    <ArriveFade arrive={hasWaited} token={generation}>
      <Rows work={work} />
    </ArriveFade>
  );
}

function Rows({ work }: { work: WorkStatusController }) {
  const keys = useFrameValue(work.rows.rowKeys);
  return keys.map((key) => <Row key={key} work={work} rowKey={key} />);
}

/** A memo, because the list renders with every new row, and the others have no part in that. */
const Row = memo(function Row({ work, rowKey }: { work: WorkStatusController; rowKey: string }) {
  // A key may have no notifier, and then the row draws nothing.
  const notifier = work.rows.rowVmOf(rowKey);
  return (
    notifier && (
      <div className={styles.row}>
        <LiveRow notifier={notifier} onToggle={() => work.rows.toggleExpanded(rowKey)} />
      </div>
    )
  );
});

/**
 * A component of its own, because a hook can't be called on a condition: Row first finds out
 * whether there is a notifier, and only then is this one mounted to listen to it.
 */
function LiveRow({
  notifier,
  onToggle,
}: {
  notifier: ValueListenable<ObserveRowVm>;
  onToggle: () => void;
}) {
  return <ObserveRow row={useFrameValue(notifier)} onToggle={onToggle} />;
}

function OfflineNote({ work }: { work: WorkStatusController }) {
  const offline = useValue(work.offline);
  // ExitHold is given true or undefined, never false.
  return (
    <ExitHold value={offline || undefined} shape="fade" className={styles.offline}>
      {() => (
        <ArriveFade>
          <KelvoGlassSurface glassKind="regular" radius={18} className={styles.offlineNote}>
            <ChatIcon kind="bot" size={15} />
            <span>Agent 已离线（宿主机器下班了），实时观测不可用</span>
          </KelvoGlassSurface>
        </ArriveFade>
      )}
    </ExitHold>
  );
}
