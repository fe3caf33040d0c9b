/*
 * Renders one box with two modes, answering the question or adding a note, which share a single
 * text field. Both texts and the chosen option live in `draft`, so switching modes loses neither.
 * `mode` gathers what differs between the two, and the field and send button are fed from it.
 * Sending goes through `actions`, and `answer.sending` is the shared flag that locks the answer
 * while it is under way.
 */
import { useEffect, useRef, useState } from 'react';
import { useValue } from '../../../../core/use_value';
import { ContentSwap } from '../../../../motion/content_swap';
import { FoldReveal } from '../../../../motion/fold';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectTaskInputOptions } from '../../../../protocol/project_task_input';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import type { ProjectAnswerDraft } from '../../needs_me/answer_draft';
import { ProjectInputOptions } from '../../needs_me/project_input_options';
import { FootField, FootSendButton, keepKeyboard } from './foot_field';
import styles from './task_foot.module.css';
import { type FootBoxProps, noteLabel } from './task_foot_bars';
import { longestNote } from './task_note_rule';
import { useQuestionInView } from './use_question_in_view';

/** Where the member answers the task's question, or adds a note while it waits for the answer. */
export function TaskReplyBox({
  controller,
  actions,
  draft,
  name,
  question,
  options,
  canWriteNote,
  takenOverFrom,
  onGiveBack,
}: FootBoxProps & {
  /** Tells the questions apart. */
  question: string | undefined;
  options: ProjectTaskInputOptions | undefined;
  /**
   * When this turns false during a note, the box falls back to answering; the unfinished note
   * stays in `draft.note`.
   */
  canWriteNote: boolean;
  /** The coordinator, if the member answers in their place. */
  takenOverFrom: string | undefined;
  onGiveBack: () => void;
}) {
  const { answer, note } = draft;
  const field = useRef<HTMLTextAreaElement>(null);
  const view = useQuestionInView(controller);
  // Locks the field and the button in answer mode only, so a member who goes over to a note can
  // write it while the answer is being sent. The options are disabled in either case.
  const isSending = useValue(answer.sending);
  // An option left in the draft does not count when the question offers none.
  const isChosen = useValue(answer.option) !== undefined && options !== undefined;
  /** The question at which the member went over to a note. */
  const [notedAt, setNotedAt] = useState<string>();
  // Tied to the question, so that a new one brings the box back to answering: with `notedAt` 'q1'
  // and `question` now 'q2' this is false. Without a `question` there is no note mode at all.
  const isNote = canWriteNote && notedAt !== undefined && notedAt === question;
  const folded = useOverlayFrame().keyboard > 0;
  // Fixed at mount: the field takes the focus at once only if the member has just taken over a
  // question without options. Later changes of the props do not move the focus.
  const [writesAtOnce] = useState(takenOverFrom !== undefined && !options);
  useEffect(() => {
    if (writesAtOnce) field.current?.focus();
  }, [writesAtOnce]);

  const reply = async () => {
    // Reads the notifier itself and not `isSending`, which is only as fresh as the last render, so
    // a quick second press is stopped too.
    if (answer.sending.value) return;
    // Noted before the wait, because the field is locked while sending and the focus may be
    // elsewhere afterwards.
    const isWriting = document.activeElement === field.current;
    // Drops a leftover index when there are no options, so it is not sent with a plain text
    // answer.
    const optionIndex = options && answer.option.value;
    answer.sending.value = true;
    const isOut = await actions.reply({ optionIndex, text: answer.text.value }, name);
    // Cleared before `sending` goes down, so the field is not unlocked with the sent words still
    // in it. After a failure the text and the option stay for another try.
    if (isOut) answer.clear();
    answer.sending.value = false;
    // `controller.task` is read after the wait, so the draft follows the task as it is by now, not
    // as it was when sending began.
    if (controller.task) draft.follow(controller.task, controller.memberId);
    // After a failure the focus returns if the member was in the field, or if no option was chosen
    // and the text is the whole answer. A member who only tapped an option does not get the focus
    // moved into the field.
    if (isOut) field.current?.blur();
    else if (isWriting || optionIndex === undefined) field.current?.focus();
  };
  const addNote = async () => {
    const text = note.value;
    // Only the test trims; the note goes out with its spaces as typed.
    if (!text.trim()) return;
    // From now on it is among the notes, whatever becomes of it.
    note.value = '';
    // The box returns to answering only if the note went out; otherwise it stays in note mode with
    // the field already empty.
    if (await actions.addNote(text, { name, waiting: true })) setNotedAt(undefined);
  };

  const mode = isNote
    ? {
        text: note,
        label: noteLabel(name),
        hint: '它还在等你回答，这句话不会让它继续',
        maxLength: longestNote,
        sendLabel: '发送',
        send: () => void addNote(),
      }
    : {
        text: answer.text,
        label: `回答 ${name}`,
        hint: options ? '补一句（可不写）' : `输入你的回答，${name} 会带着它继续执行…`,
        maxLength: undefined,
        sendLabel: '发送回答',
        // With options, Enter in the field sends as well, through `onEnter`; without them, and for
        // notes, `onEnter` is left undefined.
        send: () => void reply(),
      };
  // `|| undefined` leaves the data attributes out altogether. React would write false as the text
  // "false", and a selector that tests for presence would still match.
  return (
    <div
      className={styles.box}
      data-urgent={!isNote || undefined}
      data-options={(options && !isNote && !folded) || undefined}
    >
      <ContentSwap swapKey={isNote}>
        <div className={styles.head}>
          {!isNote && <KelvoLineIcon kind="circleHelp" size={14} />}
          <span className={styles.label}>{mode.label}</span>
          {!isNote && takenOverFrom !== undefined && (
            <HeadLink
              label={`还是等${takenOverFrom}`}
              data-testid="project-task-reply-back"
              onClick={onGiveBack}
            />
          )}
          {canWriteNote && (
            <HeadLink
              label={isNote ? '回到回答' : '改为补一句话'}
              data-testid={isNote ? 'project-task-reply-to-answer' : 'project-task-reply-to-note'}
              onClick={() => setNotedAt(isNote ? undefined : question)}
            />
          )}
        </div>
      </ContentSwap>
      {options && (
        <FoldReveal open={!isNote}>
          <Options answer={answer} options={options} folded={folded} enabled={!isSending} />
        </FoldReveal>
      )}
      <FootField
        ref={field}
        {...mode}
        locked={isSending && !isNote}
        onEnter={options && !isNote ? mode.send : undefined}
        onFocus={view.enter}
        onBlur={view.leave}
        data-testid="project-task-reply-input"
      >
        <FootSendButton
          text={mode.text}
          chosen={isChosen && !isNote}
          sending={isSending && !isNote}
          label={mode.sendLabel}
          onSend={mode.send}
          data-testid="project-task-reply-send"
        />
      </FootField>
      <FoldReveal open={!isNote}>
        <Footer isSending={isSending} onCancel={(link) => void actions.cancel(link)} />
      </FoldReveal>
    </div>
  );
}

function HeadLink({
  label,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  onClick: () => void;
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

function Options({
  answer: { option },
  options,
  folded,
  enabled,
}: {
  answer: ProjectAnswerDraft;
  options: ProjectTaskInputOptions;
  folded: boolean;
  enabled: boolean;
}) {
  const list = useRef<HTMLDivElement>(null);
  // Runs at mount and whenever `folded` changes, not on each choice: once the list unfolds, the
  // checked option is brought into view, and `nearest` scrolls no further than needed.
  useEffect(() => {
    if (!folded)
      list.current?.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [folded]);
  // The handler on the wrapper covers the options inside it, since pointer events bubble.
  return (
    <div ref={list} className={styles.options} onPointerDown={keepKeyboard}>
      <ProjectInputOptions
        options={options}
        selected={useValue(option)}
        folded={folded}
        enabled={enabled}
        onSelect={(index) => {
          option.value = index;
        }}
      />
    </div>
  );
}

function Footer({
  isSending,
  onCancel,
}: {
  isSending: boolean;
  /**
   * Receives the pressed link, taken from `currentTarget` during the click, because React resets
   * that afterwards.
   */
  onCancel: (link: Element) => void;
}) {
  return (
    <ContentSwap swapKey={isSending}>
      {isSending ? (
        <div className={styles.footer} role="status">
          <KelvoSpinLoader size={14} />
          正在提交回答…
        </div>
      ) : (
        <div className={styles.footer}>
          回答将注入任务执行会话并永久留在执行流 · 也可{' '}
          <Pressable
            kind="text"
            className={styles.cancel}
            data-testid="project-task-reply-cancel"
            onClick={({ currentTarget }) => onCancel(currentTarget)}
          >
            取消任务…
          </Pressable>
        </div>
      )}
    </ContentSwap>
  );
}
