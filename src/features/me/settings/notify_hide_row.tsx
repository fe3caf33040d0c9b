/*
 * A settings row with one switch for the `hideDetail` preference. It keeps no copy of the value:
 * the switch shows what the repository holds, and a tap asks the repository to store the opposite.
 */
import { useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';

/** Whether notifications leave out what a message says. The switch turns at once, and back if the server refuses. */
export function MeNotifyHideRow({ topDivider }: { topDivider: boolean }) {
  const prefs = useProvider(DataProviders.notifyPrefsRepository);
  const hidden = useRead(prefs, (prefs) => prefs.hideDetail);
  const [busy, setBusy] = useState(false);
  const spinning = useBusyGrace(busy);
  const isOffline = useOfflineGuard();
  const reports = useReports();
  const toggle = async () => {
    // A tap during a save is dropped, not queued, so two saves from this row do not overlap.
    // `spinning` is for display only and must not replace `busy` here.
    if (busy || isOffline()) return;
    setBusy(true);
    try {
      await prefs.setHideDetail(!hidden);
    } catch (error) {
      reports.failed(FailText.headed(error, '没能保存设置'));
    } finally {
      // Needed after a failure too, since a `busy` left at true would make the row ignore later
      // taps.
      setBusy(false);
    }
  };
  return (
    <KelvoGroupRow
      icon={{ kind: 'eyeOff', background: 'var(--me-grey)' }}
      title="通知不显示详细信息"
      switchValue={hidden}
      switchBusy={spinning}
      topDivider={topDivider}
      data-testid="me-row-notify-hide"
      onClick={() => void toggle()}
    />
  );
}
