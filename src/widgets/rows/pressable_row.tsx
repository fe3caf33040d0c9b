import type { ComponentProps } from 'react';
import { Pressable } from '../../motion/pressable';
import styles from './pressable_row.module.css';

/** Gives a row the press feedback of rows; without an action the row is plain content. */
export function KelvoPressableRow({ onClick, children, ...button }: ComponentProps<'button'>) {
  if (!onClick) return children;
  return (
    <Pressable {...button} kind="chrome" className={styles.row} onClick={onClick}>
      {children}
    </Pressable>
  );
}
