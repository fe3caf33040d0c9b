/*
 * Lays out a row of the search results and the pieces that go into it: a title with its time, a
 * title with the query marked, and a snippet. `ResultRow` sets the frame with the avatar before
 * the body, and the callers choose the pieces.
 */
import type { MouseEvent, ReactNode } from 'react';
import * as ChatListTime from '../../../core/chat_list_time';
import { useToday } from '../../../core/use_today';
import { Pressable } from '../../../motion/pressable';
import { MarkedText } from '../../../widgets/rows/marked_text';
import styles from './result_row.module.css';

/** One result; `tall` for those with more than two lines, whose avatar stays at the top. */
export function ResultRow({
  avatar,
  divided,
  tall = false,
  onClick,
  children,
}: {
  avatar: ReactNode;
  divided: boolean;
  tall?: boolean;
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
  children: ReactNode;
}) {
  // React writes `false` on a data attribute as the text "false", which a selector for the bare
  // attribute would match. `|| undefined` leaves the attribute out instead.
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      data-divided={divided || undefined}
      data-tall={tall || undefined}
      onClick={onClick}
    >
      {avatar}
      <span className={styles.body}>{children}</span>
    </Pressable>
  );
}

export function TitleTime({ title, ts }: { title: string; ts: number }) {
  const today = useToday();
  return (
    <span className={styles.head}>
      <span className={styles.title}>{title}</span>
      <time className={styles.time}>{ChatListTime.listTimestamp(ts, new Date(today))}</time>
    </span>
  );
}

export function MarkedTitle({ query, children: text }: { query: string; children: string }) {
  return (
    <span className={styles.title}>
      <MarkedText query={query}>{text}</MarkedText>
    </span>
  );
}

/** The words of a message around what was found, in two lines at the most. */
export function Snippet({
  sender,
  query,
  children: text,
}: {
  sender?: string;
  query: string;
  children: string;
}) {
  // A message may have no text left once its markdown is stripped; then the line is dropped, the
  // sender's name with it.
  if (text === '') return null;
  // The sender stands outside `MarkedText`, so a query that matches the name is not marked there.
  return (
    <span className={styles.snippet}>
      {sender && `${sender}：`}
      <MarkedText query={query}>{text}</MarkedText>
    </span>
  );
}
