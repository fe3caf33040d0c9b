/*
 * Lists the notes added to a task, with the state of each and a row that loads older ones. The
 * section reads the task from the controller and the note state from the shared `projectTaskNotes`
 * provider, and has `TaskNoteRule` merge the two into items on each render. Rows keep no state of
 * their own about sending or reading: `stateOf` derives it from the item. Retrying and loading go
 * back to the notes object, whose changed state then renders the list anew.
 */
import { useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useToday } from '../../../../core/use_today';
import { useValue } from '../../../../core/use_value';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { ContentSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import { ArrivalGate, alone } from '../../../../motion/settle_in';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useReports } from '../../../../widgets/overlays/use_reports';
import { KelvoGroupDivided } from '../../../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { PersonPicture } from '../../cards/person_picture';
import * as ProjectFlowText from '../../rules/project_flow_text';
import { BusySlot } from '../sections/task_act_row';
import type { TaskPartProps } from '../task_part';
import { TaskPlace } from '../task_place';
import { type TaskPeople, useTaskPeople } from '../use_task_people';
import { type ProjectTaskNotes, projectTaskNotes } from './project_task_notes';
import * as TaskNoteRule from './task_note_rule';
import styles from './task_notes_section.module.css';

/**
 * The three values travel through `TaskPlace` as one object, so the rows, the number in the title
 * and the count of older notes come from the same render.
 */
interface ShownNotes {
  readonly items: readonly TaskNoteRule.TaskNoteItem[];
  readonly total: number;
  readonly older: number;
}

/** What members have added for the agent that works on the task. */
export function TaskNotesSection({ controller }: TaskPartProps) {
  const task = useValue(controller.snapshot)?.task;
  const notes = useProvider(projectTaskNotes).of(controller.taskId);
  const state = useValue(notes.state);
  const people = useTaskPeople(controller);
  const items = TaskNoteRule.itemsOf(state, task, controller.memberId);
  // `totalOf` leaves out notes still on their way, so the list can be longer than it says. With no
  // confirmed notes and one pending, it gives 0 while `items` has 1; the larger number lets the
  // section appear as soon as the first note is sent.
  const total = Math.max(TaskNoteRule.totalOf(state, task), items.length);
  // Counted against confirmed notes only, so a pending one does not hide older ones: a total of 5
  // with 3 loaded leaves 2, whether or not a fourth row is on its way.
  const shown = { items, total, older: TaskNoteRule.olderCount(state, task) };
  return (
    <TaskPlace shows={total > 0 ? shown : undefined} steady>
      {(shown) => <NoteList notes={notes} people={people} {...shown} />}
    </TaskPlace>
  );
}

function NoteList({
  notes,
  people,
  items,
  total,
  older,
}: { notes: ProjectTaskNotes; people: TaskPeople } & ShownNotes) {
  // The keys present at mount, never updated afterwards. Rows with other keys get the `alone`
  // arrival, those loaded by `OlderRow` included. A note keeps its local id as key once it is
  // confirmed, so it does not arrive twice.
  const [first] = useState(() => new Set(items.map(({ key }) => key)));
  return (
    <KelvoGroupSection title="补的话" titleTrailing={`${total}`} animateText>
      {older > 0 && <OlderRow notes={notes} count={older} />}
      {items.map((item, index) => (
        <ArrivalGate key={item.key} arrival={first.has(item.key) ? undefined : alone}>
          <NoteRow
            item={item}
            divided={index > 0 || older > 0}
            people={people}
            onRetry={(localId) => void notes.retry(localId)}
          />
        </ArrivalGate>
      ))}
    </KelvoGroupSection>
  );
}

interface NoteProps {
  item: TaskNoteRule.TaskNoteItem;
  people: TaskPeople;
  onRetry: (localId: string) => void;
}

/**
 * Everything but `divided` is handed on to `NoteState` as it came. The swap is keyed by the state
 * word, so a new time or name within the same state does not count as a change of content.
 */
function NoteRow({ divided, ...note }: NoteProps & { divided: boolean }) {
  const { item, people } = note;
  const row = (
    <div className={styles.note} data-testid={`task-note-${item.key}`}>
      <p>{item.text}</p>
      <div className={styles.meta}>
        <PersonPicture person={people.personOf(item.byId)} size={16} />
        <Author item={item} people={people} />
        <ContentSwap swapKey={stateOf(item)} data-testid={`task-note-state-${item.key}`}>
          <NoteState {...note} />
        </ContentSwap>
      </div>
    </div>
  );
  return divided ? <KelvoGroupDivided>{row}</KelvoGroupDivided> : row;
}

function Author({
  item: { byId, at },
  people,
}: {
  item: TaskNoteRule.TaskNoteItem;
  people: TaskPeople;
}) {
  const today = useToday();
  return (
    <span className={styles.author}>
      {people.nameOf(byId)} {ProjectFlowText.clock(at, today)} ·
    </span>
  );
}

type NoteStateWord = 'failed' | 'sending' | 'delivered' | 'read';

/**
 * The order matters. A pending item has no server times, so it is settled first, and `lost` and
 * `refused` both count as failed. `readAt` is tested before `deliveredAt`, so a note with only a
 * reading time is still read. A confirmed note with neither time is shown as sending.
 */
function stateOf({ note, pending }: TaskNoteRule.TaskNoteItem): NoteStateWord {
  if (pending) return pending.failed ? 'failed' : 'sending';
  if (note?.readAt !== undefined) return 'read';
  return note?.deliveredAt === undefined ? 'sending' : 'delivered';
}

function NoteState({ item, people, onRetry }: NoteProps) {
  const { key, note, pending } = item;
  const today = useToday();
  switch (stateOf(item)) {
    // Only pending items get here, and their `key` is the local id, which is what `onRetry` needs.
    case 'failed':
      return (
        <div className={styles.state} data-failed>
          <KelvoLineIcon kind="alert" size={14} />
          没发出去
          <Pressable
            kind="text"
            className={styles.retry}
            data-testid={`task-note-retry-${key}`}
            onClick={() => onRetry(key)}
          >
            重试
          </Pressable>
        </div>
      );
    // The spinner is for notes the server has not confirmed; a confirmed one that waits for
    // delivery shows the words alone.
    case 'sending':
      return (
        <div className={styles.state}>
          {pending && <KelvoSpinLoader size={14} />}
          正在发送…
        </div>
      );
    case 'delivered':
      return <div className={styles.state}>已送达，下一步读到</div>;
    case 'read': {
      // The defaults serve the types: `stateOf` answers `read` only when `readAt` is there, so the
      // 0 is never displayed.
      const { toAgentId = '', readAt = 0 } = note ?? {};
      const time = ProjectFlowText.clock(readAt, today);
      return <div className={styles.state}>{`${people.nameOf(toAgentId)} ${time} 读到了`}</div>;
    }
  }
}

function OlderRow({ notes, count }: { notes: ProjectTaskNotes; count: number }) {
  const reports = useReports();
  const spins = useBusyGrace(useValue(notes.loadingOlder));
  const load = async () => {
    // Failure is told by the resolved value. The row stays while `older` is above 0, so the member
    // can press it again.
    if (!(await notes.loadOlder())) reports.failed('没能取到更早的补的话，请稍后再点');
  };
  return (
    <Pressable
      kind="chrome"
      className={styles.older}
      data-testid="task-notes-older"
      onClick={() => void load()}
    >
      <span>{`更早的 ${count} 条`}</span>
      <BusySlot busy={spins} size={14} />
    </Pressable>
  );
}
