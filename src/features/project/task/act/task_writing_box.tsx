/*
 * Renders one field that serves as answer or as note, chosen by isNote from the foot's writing
 * state. Texts, the chosen option and the sending flag live in the draft, so they don't depend on
 * this component's own state. Sending goes through actions, and the result decides what is cleared
 * and where the cursor goes. Focus and blur feed both the writing state and the view that scrolls
 * the question into place, and an open keyboard folds the options.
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
import { settledWord } from '../../needs_me/needs_me_text';
import { ProjectInputOptions } from '../../needs_me/project_input_options';
import { FootField, FootSendButton, keepKeyboard } from './foot_field';
import styles from './task_foot.module.css';
import { type FootBoxProps, HeadLink } from './task_foot_bars';
import { longestNote } from './task_note_rule';
import type { FootPurpose } from './use_foot_purpose';
import type { FootWriting } from './use_foot_writing';
import { useQuestionInView } from './use_question_in_view';

const notAnAnswer = '它还在等你回答，这句话不会让它继续';

/** Where the member answers the task's question, or adds a note for the agent that works on it. */
export function TaskWritingBox({
  controller,
  actions,
  draft,
  name,
  purpose: { kind, takesNotes, isTakenOver, giveBack },
  writing: { kept, isNote, beginNote, end, enter, leave },
  options,
  awaited,
}: FootBoxProps & {
  purpose: FootPurpose;
  writing: FootWriting;
  options: ProjectTaskInputOptions | undefined;
  /** Who else is to answer. */
  awaited: string;
}) {
  const { answer, note } = draft;
  // They stay while they fold away.
  const [offered, setOffered] = useState(options);
  // Set during render, so React renders again at once with the new list. When options becomes
  // undefined, offered keeps the last list, and FoldReveal still has something to show while it
  // closes. This needs options to keep its identity between renders: a fresh array or object each
  // time would never settle.
  if (options && options !== offered) setOffered(options);
  const field = useRef<HTMLTextAreaElement>(null);
  const view = useQuestionInView(controller);
  const isSending = useValue(answer.sending);
  // A choice left in the draft doesn't count once the question offers no options.
  const isChosen = useValue(answer.option) !== undefined && options !== undefined;
  const isAsked = kind === 'reply';
  const folded = useOverlayFrame().keyboard > 0;
  // The initial value is kept for the component's life, so only a box that mounts already taken
  // over and without options takes the cursor. A later takeover or loss of options doesn't move
  // it.
  const [writesAtOnce] = useState(isTakenOver && !options);
  useEffect(() => {
    if (writesAtOnce) field.current?.focus();
  }, [writesAtOnce]);

  const reply = async () => {
    // The flag sits in the draft and is set before the await, so a second tap or Enter during the
    // request ends here.
    if (answer.sending.value) return;
    // Noted before the request, since the cursor may be elsewhere by the time it ends.
    const isWriting = document.activeElement === field.current;
    // Index 0 is a real choice, hence the later check against undefined and not for a falsy value.
    // Without options this is undefined, even if the draft still holds an index.
    const optionIndex = options && answer.option.value;
    answer.sending.value = true;
    const isOut = await actions.reply({ optionIndex, text: answer.text.value }, name);
    if (isOut) answer.clear();
    answer.sending.value = false;
    // Read after the await, so the draft follows the task as it is now, not as it was when the
    // answer was sent.
    if (controller.task) draft.follow(controller.task, controller.memberId);
    // Success puts the keyboard away. After a failure the cursor returns if it was in the field
    // before, or if there was no choice. With option 1 chosen and the cursor elsewhere, nothing is
    // focused, so no keyboard covers the options.
    if (isOut) field.current?.blur();
    else if (isWriting || optionIndex === undefined) field.current?.focus();
  };
  const addNote = async () => {
    // Checked before takeNote, which runs as an argument and so before the request is awaited. The
    // note mode ends only when the note was accepted.
    if (!note.value.trim()) return;
    if (await actions.addNote(draft.takeNote(), { name, waiting: isAsked })) end();
  };

  // Text, wording and send action switch together, so the field, its button and Enter can't end up
  // working on different drafts.
  const mode = isNote
    ? {
        text: note,
        label: `补一句话给 ${name}`,
        hint: isAsked ? notAnAnswer : `不改任务书，${name} 下一步读到`,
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
        send: () => void reply(),
      };
  // Also the key of the ContentSwap below: a changed wording, such as a label giving way to news,
  // swaps the whole head.
  const headline = kept?.isNews ? newsOf(kind, { awaited, label: mode.label }) : mode.label;
  return (
    <div
      className={styles.box}
      data-urgent={!isNote || undefined}
      data-options={(options && !isNote && !folded) || undefined}
    >
      <ContentSwap swapKey={headline}>
        <div className={styles.head} role={kept?.isNews ? 'status' : undefined}>
          {!isNote && <KelvoLineIcon kind="circleHelp" size={14} />}
          <span className={styles.label}>{headline}</span>
          {!isNote && isTakenOver && (
            <HeadLink
              label={`还是等${awaited}`}
              data-testid="project-task-reply-back"
              onClick={() => {
                // The blur comes first so that leave clears the cursor state. If the cursor still
                // counted as in the field when the kind changes, useFootWriting could keep the
                // answer field on as a note.
                field.current?.blur();
                giveBack();
              }}
            />
          )}
          {isAsked && takesNotes && (
            <HeadLink
              label={isNote ? '回到回答' : '改为补一句话'}
              data-testid={isNote ? 'project-task-reply-to-answer' : 'project-task-reply-to-note'}
              onClick={isNote ? end : beginNote}
            />
          )}
          {!isNote && !folded && !isSending && (
            <span className={styles.lowCancel}>
              <HeadLink
                label="取消任务…"
                data-testid="project-task-head-cancel"
                onClick={({ currentTarget }) => void actions.cancel(currentTarget)}
              />
            </span>
          )}
          {!isAsked && kind !== 'note' && (
            <HeadLink label="知道了" data-testid="project-task-note-end" onClick={end} />
          )}
        </div>
      </ContentSwap>
      {offered && (
        <FoldReveal open={!isNote && options !== undefined}>
          <Options
            aria-label={`回答 ${name}`}
            answer={answer}
            options={offered}
            folded={folded}
            enabled={!isSending}
          />
        </FoldReveal>
      )}
      <FootField
        ref={field}
        {...mode}
        locked={isSending && !isNote}
        onEnter={options && !isNote ? mode.send : undefined}
        onFocus={() => {
          // Two listeners need the same event: view scrolls the question to the top, while enter
          // records that the cursor is here, which keeps the field when the task changes.
          view.enter();
          enter();
        }}
        onBlur={() => {
          view.leave();
          leave();
        }}
        data-testid={isAsked ? 'project-task-reply-input' : 'project-task-note-input'}
      >
        <FootSendButton
          text={mode.text}
          chosen={isChosen && !isNote}
          sending={isSending && !isNote}
          label={mode.sendLabel}
          onSend={mode.send}
          data-testid={isAsked ? 'project-task-reply-send' : 'project-task-note-send'}
        />
      </FootField>
      {/* Its room stays for as long as the member goes on writing above it. */}
      <FoldReveal open={!isNote || kept?.wasAnswer === true}>
        <div className={styles.underField} data-empty={isNote || undefined}>
          <Footer isSending={isSending} onCancel={(link) => void actions.cancel(link)} />
        </div>
      </FoldReveal>
    </div>
  );
}

/** What has come while the member wrote. */
function newsOf(
  kind: FootPurpose['kind'],
  { awaited, label }: { awaited: string; label: string },
): string {
  // A question arrived while a note was being written, so the note must not pass for its answer.
  // For 'note' the question is settled and the writing goes on as a note; for the remaining kinds
  // others are still to answer.
  if (kind === 'reply') return notAnAnswer;
  if (kind === 'note') return `${settledWord} · ${label}`;
  return `在等 ${awaited} 回答，这句话不会让它继续`;
}

function Options({
  answer: { option },
  folded,
  ...offer
}: {
  'aria-label': string;
  answer: ProjectAnswerDraft;
  options: ProjectTaskInputOptions;
  folded: boolean;
  enabled: boolean;
}) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Runs on mount and when the keyboard has gone, as the unfolded list may have its chosen
    // option out of sight. With 'nearest' an option already in view causes no scrolling.
    if (!folded)
      list.current?.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [folded]);
  return (
    <div ref={list} className={styles.options} onPointerDown={keepKeyboard}>
      <ProjectInputOptions
        {...offer}
        selected={useValue(option)}
        folded={folded}
        onSelect={(index) => {
          // Goes straight into the draft's notifier, which also updates isChosen in the box above.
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
  onCancel: (link: Element) => void;
}) {
  // While an answer is being sent the cancel link gives way to the status line, just as the link
  // in the head is hidden then.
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
