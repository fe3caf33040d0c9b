import styles from './pad_empty_pane.module.css';

/** Stands beside the list until a conversation is opened. */
export function PadEmptyPane() {
  return <div className={styles.pane}>选择一个会话</div>;
}
