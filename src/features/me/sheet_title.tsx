import styles from './sheet_title.module.css';

/** Names a sheet that offers a few actions. */
export function SheetTitle({ text }: { text: string }) {
  return <h2 className={styles.title}>{text}</h2>;
}
