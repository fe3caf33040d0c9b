import type { ReactNode } from 'react';
import { Pressable } from '../../../motion/pressable';
import { useChatPage } from '../chat_page_seam';
import styles from './centre_note.module.css';

/** A line between the messages that nobody said. */
export function CentreNote({ children }: { children: ReactNode }) {
  return <p className={styles.note}>{children}</p>;
}

/** Stands in place of a message that was taken back. The member's own can be written anew. */
export function RecalledLine({ text, reEditText }: { text: string; reEditText?: string }) {
  const page = useChatPage();
  if (!reEditText) return <CentreNote>{text}</CentreNote>;
  return (
    <div className={styles.recalled}>
      {text}
      <Pressable
        kind="text"
        className={styles.reEdit}
        onClick={() => page.editText(reEditText)}
        data-testid="chat-recall-reedit-hit"
      >
        重新编辑
      </Pressable>
    </div>
  );
}
