import styles from './quiet_pane.module.css';

/** A tab with nothing in it yet. */
export function QuietPane() {
  return <p className={styles.line}>稍后开放</p>;
}
