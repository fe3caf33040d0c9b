import { useLayoutEffect, useRef } from 'react';
import { usePage } from '../../../motion/pages/page_context';
import styles from './chat_texts.module.css';

export const longestAnnouncement = 500;

/** Takes the focus, as soon as its page stands. */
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
  const driver = usePage()?.driver;
  useLayoutEffect(() => {
    const begin = () => {
      const { current: input } = field;
      input?.focus({ preventScroll: true });
      input?.setSelectionRange(input.value.length, input.value.length);
    };
    if (!driver || driver.status === 'completed') return begin();
    return driver.onStatus((status) => {
      if (status === 'completed') begin();
    });
  }, [driver]);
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
