/*
 * Frames a filter's content with a title, alike for a popover and a sheet, and leaves out the
 * close button in a popover.
 */
import type { ReactNode } from 'react';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './filter_sheet.module.css';

export function FilterSheet({
  title,
  isPopover,
  onClose,
  children,
}: {
  title: string;
  isPopover: boolean;
  onClose: () => void;
  children: ReactNode;
}) {
  // Used as a mark for the styles. Falsy becomes undefined there, which drops the attribute; a
  // plain false would be written out as text and still match a selector for its presence.
  const { tight } = useOverlayFrame();
  return (
    <div
      className={styles.sheet}
      data-popover={isPopover || undefined}
      data-tight={tight || undefined}
    >
      <div className={styles.head}>
        {!isPopover && (
          <Pressable
            kind="chrome"
            className={styles.close}
            aria-label="关闭"
            data-testid="chat-search-sheet-close"
            onClick={onClose}
          >
            <KelvoLineIcon kind="x" size={20} />
          </Pressable>
        )}
        <h2>{title}</h2>
      </div>
      <div className={styles.body}>{children}</div>
    </div>
  );
}
