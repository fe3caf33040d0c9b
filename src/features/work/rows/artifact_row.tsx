/*
 * Draws one artifact as a thumbnail, its name with optional meta text, and a download button. The
 * button holds the only state, a phase that goes from ready to running when pressed, then to done
 * or back to ready as the export ends. DownloadMark turns that phase into a spinner, a check or an
 * arrow.
 */
import { useEffect, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import { useChanges } from '../../../motion/use_changes';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useReports } from '../../../widgets/overlays/use_reports';
import { exportArtifact } from '../model/artifact_file';
import type { ObserveArtifactVm } from '../model/observe_rows';
import styles from './artifact_row.module.css';
import { ArtifactThumb } from './artifact_thumb';

/** How long a file is marked as saved. */
const doneTime = 1200;

/** A file that the agent made. */
export function ArtifactRow({ artifact }: { artifact: ObserveArtifactVm }) {
  return (
    <div className={styles.row}>
      <ArtifactThumb artifact={artifact} />
      <span className={styles.words}>
        <b>{artifact.name}</b>
        {artifact.metaText && <span>{artifact.metaText}</span>}
      </span>
      <DownloadButton artifact={artifact} />
    </div>
  );
}

type Phase = 'ready' | 'running' | 'done';

function DownloadButton({ artifact }: { artifact: ObserveArtifactVm }) {
  const client = useProvider(DataProviders.restClient);
  const cache = useProvider(DataProviders.attachmentCache);
  const reports = useReports();
  const [phase, setPhase] = useState<Phase>('ready');
  // The timer belongs to the done phase, and the cleanup ends it with that phase or with the row.
  // The button can be pressed while done: a press after 800 ms starts a new export, and without
  // the cleanup the old timer would set it to ready 400 ms later, in the middle of that export.
  useEffect(() => {
    if (phase !== 'done') return;
    const timer = setTimeout(() => setPhase('ready'), doneTime);
    return () => clearTimeout(timer);
  }, [phase]);
  const save = async () => {
    setPhase('running');
    const result = await exportArtifact(artifact, { client, cache });
    // A failed export goes straight back to ready, so it can be tried again at once; the message
    // is told through the reports.
    setPhase(result.ok ? 'done' : 'ready');
    if (!result.ok) reports.failed(result.message);
  };
  return (
    <Pressable
      kind="object"
      className={styles.download}
      aria-label={phase === 'done' ? '已下载' : '下载'}
      disabled={phase === 'running'}
      onClick={() => void save()}
    >
      <span className={styles.circle} data-testid={phase === 'done' ? 'dl-done' : undefined}>
        <DownloadMark phase={phase} />
      </span>
    </Pressable>
  );
}

function DownloadMark({ phase }: { phase: Phase }) {
  // Both hooks run before the branches, so that they follow every phase.
  const isSlow = useBusyGrace(phase === 'running');
  const hasBeenDone = useChanges(phase === 'done') > 0;
  // Comes before the check: as long as the grace hook says busy, the spinner stays, even if the
  // phase is done already.
  if (isSlow) {
    return (
      <ArriveFade key="busy">
        <KelvoSpinLoader size={16} />
      </ArriveFade>
    );
  }
  if (phase === 'done') {
    return (
      <PopScale>
        <KelvoLineIcon kind="check" size={16} />
      </PopScale>
    );
  }
  // Also drawn while an export runs that is not yet slow, so a quick one goes from arrow to check
  // with no spinner between. The differing keys make React mount a new fade when spinner and arrow
  // change places.
  return (
    <ArriveFade key="ready" arrive={hasBeenDone}>
      <KelvoLineIcon kind="arrowDown" size={18} />
    </ArriveFade>
  );
}
