/*
 * Draws the row above the oldest message. While there may be more history it shows a loader, or a
 * failure with a retry; at the end it names the start of the conversation, with its project and
 * date where they are known. MessageList picks between the two through atEnd, and HistoryStatus
 * leaves the retrying itself to its caller.
 */
import { useState } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ChatViewController } from '../model/chat_view_controller';
import styles from './top_row.module.css';

/** Above the oldest message: more is on its way, or there is no more. */
export function TopRow({ chat, atEnd }: { chat: ChatViewController; atEnd: boolean }) {
  const older = useValue(chat.history.olderState);
  // Keeps the value of the first render. A row that began as a loader therefore lets the start
  // fade in when atEnd turns true, while one that was at the end from the beginning does not. This
  // needs the row to stay mounted between the two, so it must not get a key that changes with
  // atEnd.
  const [wasAtEnd] = useState(atEnd);
  if (atEnd) return <SessionStart chat={chat} arrive={!wasAtEnd} />;
  const failed = older === 'failed';
  return (
    <HistoryStatus
      chat={chat}
      failed={failed}
      onRetry={() => void chat.history.retryOlder()}
      data-testid={failed ? 'older-failed' : 'older-loading'}
    />
  );
}

/** Who is out of the group is not offered another try: the server would refuse it as well. */
export function HistoryStatus({
  chat,
  failed,
  onRetry,
  'data-testid': testId,
}: {
  chat: ChatViewController;
  failed: boolean;
  /**
   * Can be called only from the failed state, and only while the member is still in the
   * conversation.
   */
  onRetry: () => void;
  'data-testid': string;
}) {
  const hasLeft = useValue(chat.notice).kind === 'left';
  return (
    <div className={styles.status} role="status" data-testid={testId}>
      {failed ? (
        <ArriveFade className={styles.line}>
          <span className={styles.alert}>
            <KelvoLineIcon kind="alert" size={16} />
          </span>
          {hasLeft ? (
            '加载失败，你已不在这个会话里'
          ) : (
            <>
              加载失败
              <Pressable kind="text" className={styles.retry} onClick={onRetry}>
                重试
              </Pressable>
            </>
          )}
        </ArriveFade>
      ) : (
        <ArriveFade grace className={styles.line}>
          <KelvoSpinLoader size={16} />
          加载中…
        </ArriveFade>
      )}
    </div>
  );
}

/** It fades in where older messages were waited for. */
function SessionStart({ chat, arrive }: { chat: ChatViewController; arrive: boolean }) {
  const project = chat.sessionProjectName;
  // Undefined as long as no first message is known; the date is then left out.
  const since = useRead(chat.keys, () => chat.history.firstMessageTs);
  return (
    <ArriveFade arrive={arrive} className={styles.start}>
      会话开始
      {project && (
        <>
          {' · '}
          <b>{project}</b>
        </>
      )}
      {since !== undefined && ` · ${dateOf(since)}`}
    </ArriveFade>
  );
}

/**
 * Uses the time zone of the device. Months count from 0, so March comes as 2 and is written as 3.
 */
function dateOf(ts: number): string {
  const date = new Date(ts);
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`;
}
