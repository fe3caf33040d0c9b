/*
 * Shows the chosen zip's name and size, or a prompt when there is none, and opens the browser's
 * file picker on a press. The row stands in for a hidden file input, which it clicks through a
 * ref; the input's change event then hands the file to the parent, which owns the choice.
 */
import { useRef } from 'react';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import styles from './zip_row.module.css';
import { formatBytes } from './zip_size';

/** The chosen file, and the way to choose another one. */
export function ZipRow({
  zip,
  busy,
  onPick,
}: {
  zip: File | undefined;
  busy: boolean;
  onPick: (file: File) => void;
}) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <KelvoPressableRow
        aria-label={zip ? `${zip.name}，点按更换` : '选择 zip 文件'}
        data-testid="skill-install-pick"
        onClick={() => !busy && input.current?.click()}
      >
        <span className={styles.row}>
          <span className={styles.tile}>
            <KelvoLineIcon kind="fileArchive" size={22} />
          </span>
          {zip ? (
            <span className={styles.texts}>
              <span className={styles.name}>{zip.name}</span>
              {formatBytes(zip.size)} · 点按更换
            </span>
          ) : (
            <span className={styles.choose}>选择 zip 文件</span>
          )}
        </span>
      </KelvoPressableRow>
      <input
        ref={input}
        hidden
        type="file"
        accept=".zip,application/zip,application/x-zip-compressed"
        onChange={({ currentTarget }) => {
          // Taken before the value is cleared, since clearing also empties the input's file list.
          const file = currentTarget.files?.[0];
          // Else the browser would not tell when the same file is chosen again.
          currentTarget.value = '';
          // A change that leaves no file selected is ignored, so the earlier choice stays.
          if (file) onPick(file);
        }}
      />
    </>
  );
}
