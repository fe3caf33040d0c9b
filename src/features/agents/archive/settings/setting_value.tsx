import type { ReactNode } from 'react';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { ContentSwap } from '../../../../motion/content_swap';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import styles from './setting_value.module.css';

/** The value of a settings row and a line about it; `slow` while the change takes its time. */
export function SettingValue({
  swapKey,
  slow,
  value,
  detail,
}: {
  swapKey: string;
  slow: boolean;
  value: string;
  detail?: ReactNode;
}) {
  return (
    <span className={styles.place}>
      {slow && (
        <ArriveFade>
          <KelvoSpinLoader size={14} stillOnReduce />
        </ArriveFade>
      )}
      <ContentSwap swapKey={swapKey} className={styles.value}>
        <span className={styles.line}>{value}</span>
        {detail && <span className={`${styles.line} ${styles.detail}`}>{detail}</span>}
      </ContentSwap>
    </span>
  );
}

export function OnlineDetail({ online }: { online: boolean }) {
  return (
    <>
      <span className={styles.dot} data-on={online || undefined} />
      {online ? '在线' : '离线'}
    </>
  );
}
