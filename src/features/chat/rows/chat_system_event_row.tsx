/*
 * Shows a system event either as a bare divider or as a centred audit sentence with the names of
 * actor and agent in bold.
 */
import { CentreNote } from './centre_note';
import * as ChatSystemEvent from './chat_system_event';
import styles from './chat_system_event_row.module.css';

/** Tells of something that was done to an agent's conversation. */
export function ChatSystemEventRow({
  event,
  isDm,
}: {
  event: ChatSystemEvent.ChatSystemEventVm;
  isDm: boolean;
}) {
  // In a direct chat `sessionStop` alone falls through to the audit sentence, which names who did
  // it.
  if (isDm && event.sysEvent !== 'sessionStop') {
    return (
      <div className={styles.divider}>
        <span>{ChatSystemEvent.dividerLabel(event)}</span>
      </div>
    );
  }
  const [middle, tail] = ChatSystemEvent.auditParts(event);
  return (
    <CentreNote>
      <b className={styles.actor}>{event.actorName}</b>
      {middle}
      <b className={styles.agent}>{event.agentName}</b>
      {tail}
    </CentreNote>
  );
}
