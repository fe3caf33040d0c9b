import { useEffect, useRef, useState } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useIsShown } from '../../../core/use_is_shown';
import { useValue } from '../../../core/use_value';
import { useZh } from '../../../core/use_zh';
import type { AppUpdateCenter } from '../../../data/update/app_update_center';
import type { AppUpdateState } from '../../../data/update/app_update_state';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ContentSwap } from '../../../motion/content_swap';
import { MotionBadge } from '../../../motion/motion_badge';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import styles from './update_row.module.css';
import { updateTail } from './update_tail';

/** How long the row says that there is nothing newer. */
const upToDateTime = 1600;

interface MeUpdateRowProps {
  center: ValueListenable<AppUpdateState> & Pick<AppUpdateCenter, 'rowTap'>;
}

export function MeUpdateRow({ center }: MeUpdateRowProps) {
  const zh = useZh();
  const state = useValue(center);
  const [busy, setBusy] = useState(false);
  const spinning = useBusyGrace(busy);
  const upToDate = useMoment();
  const reports = useReports();
  const isShown = useIsShown();
  const check = async () => {
    if (busy) return;
    upToDate.end();
    setBusy(true);
    const result = await center.rowTap().catch(() => 'failed' as const);
    if (!isShown()) return;
    setBusy(false);
    if (result === 'none') upToDate.begin();
    if (result === 'failed') {
      reports.failed(zh ? '检查失败，联网后重试' : 'Couldn’t check. Try again when you’re online.');
    }
  };
  const shown = updateTail(state, zh);
  const said = upToDate.lasts ? { text: zh ? '已是最新' : 'Up to Date', dot: false } : shown;
  const { text, dot } = spinning ? { text: '', dot: false } : said;
  return (
    <KelvoGroupRow
      icon={{ kind: 'updateDown', background: 'var(--me-grey)' }}
      title={zh ? '检查更新' : 'Check for Updates'}
      value={
        <span className={styles.tail}>
          <MotionBadge count={Number(dot)} steady>
            {() => <span className={styles.dot} data-testid="me-update-dot" />}
          </MotionBadge>
          {/* The rising percentage is one text that counts. */}
          <ContentSwap swapKey={text.endsWith('%') ? 'percent' : text}>{text}</ContentSwap>
          {spinning && (
            <ArriveFade>
              <span data-testid="me-update-spin">
                <KelvoSpinLoader size={14} />
              </span>
            </ArriveFade>
          )}
        </span>
      }
      data-testid="me-row-update"
      onClick={() => void check()}
    />
  );
}

function useMoment() {
  const [lasts, setLasts] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const end = () => {
    clearTimeout(timer.current);
    setLasts(false);
  };
  const begin = () => {
    setLasts(true);
    timer.current = setTimeout(() => setLasts(false), upToDateTime);
  };
  return { lasts, begin, end };
}
