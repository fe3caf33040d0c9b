/*
 * Draws the small pieces at the foot of a task's page: one-line bars for when there is no field to
 * write in, a box that keeps leftover words readable, and the text link for box headings. Clicks
 * leave through callbacks in the props, so the parent decides what follows. The two waiting bars
 * both render through `WaitBar` and differ only in icon, verb, fallback word and an optional
 * button.
 */
import { type MouseEvent, type ReactNode, useState } from 'react';
import { ValueNotifier } from '../../../../core/notifier';
import { Pressable } from '../../../../motion/pressable';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import type { TaskPartProps } from '../task_part';
import { FootField, keepKeyboard } from './foot_field';
import type { TaskDraft } from './task_draft';
import styles from './task_foot.module.css';
import type { TaskActions } from './use_task_actions';

/** What the boxes of the foot share, in which the member writes. */
export interface FootBoxProps extends TaskPartProps {
  readonly actions: TaskActions;
  readonly draft: TaskDraft;
  /** Who has the task. */
  readonly name: string;
}

/** What was being written when there was no more use for it. */
export function OverBox({
  written,
  onDone,
}: {
  /**
   * Read once, when the box mounts. The field gets a notifier of its own, so clearing or changing
   * this one later leaves the shown text alone.
   */
  written: ValueNotifier<string>;
  onDone: () => void;
}) {
  // It stays while the box leaves.
  const [text] = useState(() => new ValueNotifier(written.value));
  const label = '用不上了。你写的还在，可以复制留着';
  return (
    <div className={styles.box}>
      <div className={styles.head} role="status">
        <span className={styles.label}>{label}</span>
        <HeadLink label="知道了" data-testid="project-task-over-ack" onClick={onDone} />
      </div>
      <FootField text={text} label={label} hint="" locked data-testid="project-task-over-text" />
    </div>
  );
}

export function HeadLink({
  label,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  onClick: (event: MouseEvent<HTMLElement>) => void;
  'data-testid': string;
}) {
  return (
    <Pressable
      kind="text"
      className={styles.link}
      data-testid={testId}
      onPointerDown={keepKeyboard}
      onClick={onClick}
    >
      {label}
    </Pressable>
  );
}

/**
 * The 20 is part of the text and matches `mostNotes` in task_note_rule.ts, which is not exported,
 * so a change of that limit has to be made here as well.
 */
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
