import styles from '../unseen.module.css';

/** Tells screen readers which menu has opened; nothing of it is seen. */
export function MenuName({ children: name }: { children: string }) {
  return <h2 className={styles.unseen}>{name}</h2>;
}
