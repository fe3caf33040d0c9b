/*
 * Holds what stands in place of results: nothing found, a failed search with a button to try
 * again, and the wait for an answer. The first two share a box with an icon, while waiting shows a
 * bare loader.
 */
import type { ReactNode } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './result_states.module.css';

export function NothingFound({ children: text }: { children: ReactNode }) {
  return (
    <StateBox icon="search">
      <p>{text}</p>
    </StateBox>
  );
}

export function SearchFailed({ onRetry }: { onRetry: () => void }) {
  return (
    <StateBox icon="alert">
      <h2>搜索失败</h2>
      <Pressable kind="chrome" className={styles.retry} onClick={onRetry}>
        重试
      </Pressable>
    </StateBox>
  );
}

export function Waiting() {
  return (
    <ArriveFade grace className={styles.waiting}>
      <KelvoSpinLoader size={22} />
    </ArriveFade>
  );
}

/**
 * The role `status` makes the box a polite live region, so a screen reader can announce the
 * outcome while the focus stays in the search field.
 */
function StateBox({ icon, children }: { icon: KelvoLineIconKind; children: ReactNode }) {
  return (
    <ArriveFade className={styles.place}>
      <div className={styles.box} role="status">
        <span className={styles.icon} data-icon={icon}>
          <KelvoLineIcon kind={icon} size={26} />
        </span>
        {children}
      </div>
    </ArriveFade>
  );
}
