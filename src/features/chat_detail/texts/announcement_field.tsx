import { useRef } from 'react';
import { useLateFocusAtEnd } from '../../../widgets/keyboard/use_late_focus';
import styles from './chat_texts.module.css';

export const longestAnnouncement = 500;

export function AnnouncementField({
  text,
  readOnly,
  onChange,
}: {
  text: string;
  readOnly: boolean;
  onChange: (text: string) => void;
}) {
  const field = useRef<HTMLTextAreaElement>(null);
  useLateFocusAtEnd(field);
  return (
    <textarea
      ref={field}
      className={styles.field}
      aria-label="群公告"
      placeholder="输入群公告"
      maxLength={longestAnnouncement}
      readOnly={readOnly}
      value={text}
      onChange={({ target }) => onChange(target.value)}
      data-testid="ann-input"
    />
  );
}
