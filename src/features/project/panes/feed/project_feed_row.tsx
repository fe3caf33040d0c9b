/*
 * Draws one event as a pressable row with icon, sentence, optional second line and time. The
 * visible sentence and the spoken label are built from the same parts of ProjectFeedText, so they
 * say the same. Arriving wraps the row and settles on mount how it enters.
 */
import { type ReactNode, useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { usePageStack } from '../../../../motion/pages/page_context';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import { type Person, PersonAvatar } from '../../../../widgets/chat_row/person_avatar';
import { ProjectEventIcon, toneOf } from '../../marks/project_event_icon';
import { projectOpener } from '../../project_opener';
import { timeOf } from './project_feed_controller';
import styles from './project_feed_row.module.css';
import * as ProjectFeedText from './project_feed_text';
import type { FeedArrival } from './use_feed_arrivals';

/** One event; a tap leads to its task. */
export function ProjectFeedRow({
  projectId,
  event,
  actor,
  grouped,
  divided,
  arrival,
}: {
  projectId: string;
  event: ProjectTaskEventView;
  actor: Person;
  /** It stands under the heading of its day. */
  grouped: boolean;
  /**
   * When false, the data attribute below is left out altogether; React would write a plain false
   * as the text "false", which a selector for mere presence still matches.
   */
  divided: boolean;
  /** Only what it is when the row is first shown counts. */
  arrival: FeedArrival | undefined;
}) {
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  const { taskId, taskTitle, ts } = event;
  const sentence = ProjectFeedText.sentenceOf(event);
  const payload = ProjectFeedText.payloadOf(event);
  // The label takes the place of the row's contents for screen readers, so it has to carry the
  // second line and the time too. The time is spoken in full even under a day heading, where only
  // hours and minutes are visible. A missing second line is filtered out before joining, which
  // avoids a doubled comma.
  const spoken = [
    ProjectFeedText.spokenOf(sentence, actor.name, taskTitle),
    payload?.text,
    timeOf(ts, false),
  ];
  return (
    <Arriving arrival={arrival}>
      <Pressable
        kind="chrome"
        delayed
        className={styles.row}
        aria-label={spoken.filter(Boolean).join('，')}
        data-divided={divided || undefined}
        data-testid={`pfd-row-${event.eventId}`}
        onClick={() => opener.task(stack, projectId, taskId)}
      >
        <span className={styles.node} data-tone={toneOf(event.event)} data-testid="pfd-node">
          <ProjectEventIcon event={event.event} />
        </span>
        <span className={styles.texts}>
          <span className={styles.sentence}>
            {sentence.byActor && (
              <>
                <span className={styles.actor}>
                  <PersonAvatar person={actor} size={20} />
                </span>
                <b>{actor.name}</b>
              </>
            )}
            {sentence.before}
            <b>「{taskTitle}」</b>
            {sentence.after}
          </span>
          {payload && (
            <span className={styles.payload} data-tone={payload.tone}>
              {payload.text}
            </span>
          )}
        </span>
        <time className={styles.time}>{timeOf(ts, grouped)}</time>
      </Pressable>
    </Arriving>
  );
}

function Arriving({ arrival, children }: { arrival?: FeedArrival; children: ReactNode }) {
  // The first value is kept because the next change of the feed or the filter drops this event
  // from the arrivals. If a row went from 'head' to undefined, the wrapper would change its type
  // and React would mount the row anew.
  const [first] = useState(arrival);
  if (first === 'head') return <RowCollapse born>{children}</RowCollapse>;
  // Rows that were there already come through here as well, with arrive false.
  return <ArriveFade arrive={first === 'tail'}>{children}</ArriveFade>;
}
