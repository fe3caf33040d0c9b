import type { ReactNode } from 'react';
import { Pressable } from '../../../../motion/pressable';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import type { TaskPartProps } from '../task_part';
import { FootField, FootSendButton } from './foot_field';
import type { TaskDraft } from './task_draft';
import styles from './task_foot.module.css';
import { longestNote } from './task_note_rule';
import type { TaskActions } from './use_task_actions';

/** What the boxes of the foot share, in which the member writes. */
export interface FootBoxProps extends TaskPartProps {
  readonly actions: TaskActions;
  readonly draft: TaskDraft;
  /** Who has the task. */
  readonly name: string;
}

export const noteLabel = (reader: string) => `补一句话给 ${reader}`;

/** Adds to what the agent is working on. */
export function NoteBox({ actions, draft: { note }, name }: FootBoxProps) {
  const send = () => {
    const text = note.value;
    if (!text.trim()) return;
    // From now on it is among the notes, whatever becomes of it.
    note.value = '';
    void actions.addNote(text, { name, waiting: false });
  };
  return (
    <div className={styles.box}>
      <div className={styles.head}>
        <span className={styles.label}>{noteLabel(name)}</span>
      </div>
      <FootField
        text={note}
        label={noteLabel(name)}
        hint={`不改任务书，${name} 下一步读到`}
        maxLength={longestNote}
        data-testid="project-task-note-input"
      >
        <FootSendButton
          text={note}
          label="发送"
          onSend={send}
          data-testid="project-task-note-send"
        />
      </FootField>
    </div>
  );
}

export function NoteFullBar() {
  return (
    <div className={styles.bar} data-testid="project-task-note-full">
      这张单补的话已经到 20 条
    </div>
  );
}

/** The coordinator is to answer, unless the member does. */
export function WaitCoordinatorBar({
  name,
  onTakeOver,
}: {
  name: string | undefined;
  onTakeOver: () => void;
}) {
  return (
    <WaitBar icon="hourglass" verb="等" name={name} somebody="协调者">
      <Pressable
        kind="chrome"
        className={styles.takeOver}
        data-testid="project-task-take-over"
        onClick={onTakeOver}
      >
        我来答
      </Pressable>
    </WaitBar>
  );
}

/** Others are to answer. */
export function ReadOnlyBar({ name }: { name: string | undefined }) {
  return <WaitBar icon="lock" verb="等待" name={name} somebody="人工" />;
}

function WaitBar({
  icon,
  verb,
  name,
  somebody,
  children,
}: {
  icon: KelvoLineIconKind;
  verb: string;
  name: string | undefined;
  /** When the name is not known. */
  somebody: string;
  children?: ReactNode;
}) {
  return (
    <div className={styles.bar}>
      <KelvoLineIcon kind={icon} size={14} />
      <span className={styles.wait}>
        {verb} {name ? <b>@{name}</b> : somebody} 回答
      </span>
      {children}
    </div>
  );
}
