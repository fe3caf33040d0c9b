import * as ChatFileKind from './chat_file_kind';
import styles from './chat_file_tile.module.css';

/** A small sheet of paper in the colour of its kind. */
export function ChatFileTile({ mime, fileName }: { mime: string | undefined; fileName: string }) {
  return (
    <span
      className={styles.tile}
      style={{ background: ChatFileKind.tileColorOf(mime, fileName) }}
      aria-hidden
    >
      {ChatFileKind.tileLabelOf(mime, fileName)}
    </span>
  );
}
