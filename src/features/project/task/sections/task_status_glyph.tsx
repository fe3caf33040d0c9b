/*
 * Draws the icon of a task's status, with the status as a data attribute for styling.
 */
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import * as TaskStatusLook from '../task_status_look';
import styles from './task_status_glyph.module.css';

/** `strong`: beside a word in large. */
export function TaskStatusGlyph({ status, strong = false }: { status: string; strong?: boolean }) {
  // False becomes undefined because React would write `data-strong="false"`, which a bare
  // attribute selector still matches.
  return (
    <span className={styles.glyph} data-status={status} data-strong={strong || undefined}>
      <KelvoLineIcon kind={TaskStatusLook.icon(status)} size={16} />
    </span>
  );
}
