/*
 * Lays the title and the caller's buttons over a band that covers the top of the rows.
 */
import type { ReactNode } from 'react';
import type { DuoTopBarLayout } from '../../../core/duo_top_bar_rule';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import styles from './work_top_bar.module.css';

/** The title between its buttons, over a band in which the rows under it blur. */
export function WorkTopBar({
  bar,
  contentTop,
  children,
}: {
  bar: DuoTopBarLayout;
  contentTop: number;
  children: ReactNode;
}) {
  // Used below with `|| undefined` to leave the attribute out; React would write false as
  // `data-solid="false"`, which a `[data-solid]` selector still matches.
  const solid = useReduceTransparency();
  // The extra 16 needs both conditions: 100 then becomes 116.
  const height = contentTop + (bar.lifted && bar.crossesSystemCorner ? 16 : 0);
  return (
    <>
      <div className={styles.band} style={{ height }} data-solid={solid || undefined} />
      <DuoTopBarMotion layout={bar}>
        <header className={styles.bar}>
          <h1>工作状态</h1>
          {children}
        </header>
      </DuoTopBarMotion>
    </>
  );
}
