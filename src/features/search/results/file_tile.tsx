/*
 * Draws the coloured tile of a file by its name, hidden from screen readers.
 */
import { tileOf } from './file_kind';
import styles from './file_tile.module.css';

export function FileTile({ name }: { name: string }) {
  const { label, color } = tileOf(name);
  return (
    <span className={styles.tile} style={{ backgroundColor: color }} aria-hidden>
      {label}
    </span>
  );
}
