/*
 * Shows the cancel row while the member may end the mission, and a closing line of text once the
 * mission is no longer active. The row's life is kept in local state, so that it can collapse on
 * its own after the right to cancel is lost. The closing text waits for that collapse to end, and
 * only then takes the row's place.
 */
import { useState } from 'react';
import { useValue } from '../../../../core/use_value';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import * as ProjectMissionLogic from '../project_mission_logic';
import styles from './mission_end.module.css';
import { useSourceName } from './mission_head';
import type { MissionPartProps } from './mission_part';
import { useMayEnd } from './use_may_end';
import type { MissionActs } from './use_mission_acts';

/** How a running mission can be ended; under one that has, what became of it. */
export function MissionEnd({
  controller,
  detail: { mission },
  acts,
}: MissionPartProps & { acts: MissionActs }) {
  const canCancel = useMayEnd(controller);
  // 'never' and 'gone' both mean that no row is drawn, but only 'gone' makes the foot text arrive
  // with a fade. A mission that had already ended when its page opened stays at 'never', so its
  // text is simply there.
  const [button, setButton] = useState<'never' | 'there' | 'gone'>('never');
  // Set during render, so React renders again before it paints; the check on 'there' keeps this
  // from looping. A row that was gone comes back if the right returns.
  if (canCancel && button !== 'there') setButton('there');
  const isCancelling = useValue(controller.cancelling);
  const sourceName = useSourceName(mission.sourceChannelId);
  if (button === 'there') {
    return (
      <RowCollapse leaving={!canCancel} onGone={() => setButton('gone')}>
        <CancelSection busy={isCancelling} onCancel={() => void acts.cancel()} />
      </RowCollapse>
    );
  }
  // Reached by a member who may not cancel: a running mission has no outcome to tell yet.
  if (mission.status === 'active') return null;
  return (
    <ArriveFade arrive={button === 'gone'}>
      <p className={styles.foot} data-testid="mission-foot">
        {ProjectMissionLogic.footText(mission, sourceName)}
      </p>
    </ArriveFade>
  );
}

function CancelSection({ busy, onCancel }: { busy: boolean; onCancel: () => void }) {
  // The row is disabled by busy itself, at once, while the spinner and the wording follow the
  // grace hook.
  const spins = useBusyGrace(busy);
  return (
    <KelvoGroupSection footer={<div className={styles.note}>将级联取消全部未完成任务</div>}>
      <KelvoPressableRow disabled={busy} data-testid="mission-danger" onClick={onCancel}>
        <div className={styles.cancel} data-busy={spins || undefined}>
          {spins && <KelvoSpinLoader size={16} />}
          {spins ? '取消中…' : '取消 Mission…'}
        </div>
      </KelvoPressableRow>
    </KelvoGroupSection>
  );
}
