/*
 * Lists a task's events, newest first, and lets those that arrive later settle in with a motion.
 * The controller's snapshot supplies the events; `Rows` builds one context from the whole list,
 * turns each event into a line with it and marks the new ones by time. `ActivityRow` draws the
 * line. Below the card a tail stands for further events still to be loaded or for a load that
 * failed.
 */
import { memo, useState } from 'react';
import { sameValue } from '../../../../core/same_value';
import { useValue } from '../../../../core/use_value';
import { ArrivalGate, alone } from '../../../../motion/settle_in';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import { DateTime } from '../../../../widgets/date_time';
import { KelvoListTail } from '../../../../widgets/rows/list_tail';
import { PersonPicture } from '../../cards/person_picture';
import { ProjectEventIcon } from '../../marks/project_event_icon';
import type { ProjectPerson } from '../../people/project_people';
import type { TaskPartProps } from '../task_part';
import { useTaskPeople } from '../use_task_people';
import { activityContext } from './activity_context';
import { activityLine, type ProjectTaskActivityLine } from './activity_line';
import { ProjectTaskClampText } from './clamp_text';
import { EventsMissing } from './events_missing';
import { FlowCard, FlowSection, FlowStateRow } from './flow_section';
import styles from './task_activity.module.css';

/** Everything that happened to the task, the newest first. */
export function ProjectTaskActivity({ controller }: TaskPartProps) {
  const snapshot = useValue(controller.snapshot);
  const hasFailed = useValue(controller.moreFailed);
  // Without a snapshot all three are undefined. Missing events and an empty list are different
  // cases: the first shows `EventsMissing`, the second says that there is no activity.
  const { task, events, nextCursor } = snapshot ?? {};
  // An empty list gets no tail, even after a failure.
  const hasTail = events && events.length > 0 && (nextCursor !== undefined || hasFailed);
  return (
    <FlowSection title="活动" testId="task-activity">
      <FlowCard>
        {!events && <EventsMissing controller={controller} />}
        {events?.length === 0 && <FlowStateRow text="暂无活动记录" />}
        {events && <Rows controller={controller} task={task} events={events} />}
      </FlowCard>
      {hasTail && (
        <div data-testid="activity-tail">
          <KelvoListTail failed={hasFailed} onRetry={() => void controller.retryEvents()} />
        </div>
      )}
    </FlowSection>
  );
}

function Rows({
  controller,
  task,
  events,
}: TaskPartProps & {
  task: ProjectTaskView | undefined;
  events: readonly ProjectTaskEventView[];
}) {
  const { knownNameOf } = useTaskPeople(controller);
  // Older events that are loaded later have earlier times than this, so they come in without the
  // motion.
  const newestBefore = useNewestBefore(events);
  const context = activityContext(events, { task, knownNameOf });
  return events
    .toReversed()
    .map((event) => (
      <ActivityRow
        key={event.eventId}
        kind={event.event}
        ts={event.ts}
        line={activityLine(event, context)}
        isNew={newestBefore !== undefined && event.ts > newestBefore}
      />
    ));
}

/** When the newest event happened that was there before the list last changed. */
function useNewestBefore(events: readonly ProjectTaskEventView[]): number | undefined {
  // On the first render the list equals the one in the state and `newestBefore` is undefined, so
  // nothing counts as new.
  const [seen, setSeen] = useState<{ events: typeof events; newestBefore?: number }>({ events });
  // Keeps the answer for as long as the list is the same; otherwise any other render would end the
  // arrival of the new rows.
  if (seen.events === events) return seen.newestBefore;
  const times = seen.events.map(({ ts }) => ts);
  // The maximum of no times would be -Infinity and make every event new, hence undefined after an
  // empty list. After times 10 and 20, a list with 10, 20 and 30 gives 20, and only 30 is new.
  const newestBefore = times.length > 0 ? Math.max(...times) : undefined;
  // Setting state while rendering makes React render again at once; the check above then matches
  // and stops the loop.
  setSeen({ events, newestBefore });
  return newestBefore;
}

/** A memo, because of hundreds of rows only those render that say something else. */
const ActivityRow = memo(function ActivityRow({
  kind,
  ts,
  line: { actor, text, mention, pay, payKind },
  isNew,
}: {
  kind: string;
  ts: number;
  line: ProjectTaskActivityLine;
  /**
   * Turns false again with the next change of the list, when this event is among those seen
   * before.
   */
  isNew: boolean;
}) {
  // Only a `pay` of kind 'ask' or 'ans' is given to be clamped; any other is passed with `clamp`
  // false.
  return (
    <div className={styles.place}>
      <ArrivalGate arrival={isNew ? alone : undefined}>
        <div className={styles.row}>
          <ProjectEventIcon event={kind} />
          <div className={styles.words}>
            <p>
              {actor && <Actor person={actor} />}
              {text}
              {mention && <i>@{mention}</i>}
            </p>
            <time>
              <DateTime at={ts} />
            </time>
            {pay && (
              <div className={styles.pay}>
                <ProjectTaskClampText text={pay} clamp={payKind === 'ask' || payKind === 'ans'} />
              </div>
            )}
          </div>
        </div>
      </ArrivalGate>
    </div>
  );
}, sameValue);

/**
 * The space after the name is needed, because the event's text follows directly.
 */
function Actor({ person }: { person: ProjectPerson }) {
  return (
    <>
      <span className={styles.picture}>
        <PersonPicture person={person} size={16} />
      </span>
      <b>{person.name} </b>
    </>
  );
}
