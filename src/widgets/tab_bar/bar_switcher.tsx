import type { ReactNode } from 'react';
import { PreserveSwitcher } from '../../motion/content_swap';
import styles from './bar_switcher.module.css';

/**
 * Shows a tab bar in changing forms: the old one fades where it stands, out of reach, while the new one pops in,
 * or only fades in when it `returns`. Without children there is no bar.
 */
export function BarSwitcher({
  form,
  returns = false,
  className = styles.standing,
  children,
}: {
  form: string;
  returns?: boolean;
  /** Where the forms stand; at the lower edge unless given. */
  className?: string;
  children?: ReactNode;
}) {
  return (
    <PreserveSwitcher
      swapKey={form}
      look={`${styles.form} ${returns ? styles.returning : ''}`}
      className={`${styles.forms} ${className}`}
    >
      {children}
    </PreserveSwitcher>
  );
}
