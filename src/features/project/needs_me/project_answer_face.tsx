import { useEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { useBusyGrace } from '../../../motion/busy_grace';
import { FoldReveal } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import type { ProjectTaskInputOptions } from '../../../protocol/project_task_input';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { isEnter } from '../../../widgets/keyboard/form_keyboard';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ProjectAnswerDraft } from './answer_draft';
import * as NeedsMeText from './needs_me_text';
import styles from './project_answer_face.module.css';
import { ProjectInputOptions } from './project_input_options';

/** Where the member answers: the options of the question, and words of their own. */
export function ProjectAnswerFace({
  draft,
  question,
  options,
  open,
  onSend,
  onAcknowledge,
}: {
  draft: ProjectAnswerDraft;
  question: string;
  options: ProjectTaskInputOptions | undefined;
  /** Closed, it gives the keyboard back. */
  open: boolean;
  onSend: () => void;
  /** Given when the question is settled: what is written can only be copied, and the member says that they know. */
  onAcknowledge?: () => void;
}) {
  const field = useRef<HTMLTextAreaElement>(null);
  const text = useValue(draft.text);
  const option = useValue(draft.option);
  const sending = useValue(draft.sending);
  const spins = useBusyGrace(sending);
  const isSettled = onAcknowledge !== undefined;
  const isLocked = sending || isSettled;
  const isReady = !isLocked && (text.trim() !== '' || (options && option !== undefined));
  useEffect(() => {
    if (!open) field.current?.blur();
  }, [open]);
  const noteFocus = (hasFocus: boolean) => {
    draft.hasFocus = hasFocus;
  };
  // A field that goes with its card is not left.
  useEffect(
    () => () => {
      draft.hasFocus = false;
    },
    [draft],
  );
  return (
    <>
      {options && (
        // The keyboard stays while the member chooses.
        <div className={styles.options} onPointerDown={(event) => event.preventDefault()}>
          <ProjectInputOptions
            compact
            aria-label={question}
            options={options}
            selected={option}
            enabled={!isLocked}
            onSelect={(index) => {
              draft.option.value = index;
            }}
          />
        </div>
      )}
      {/* Above the field, where the keyboard does not cover it. */}
      <FoldReveal open={isSettled} dropWhenClosed>
        <div className={styles.settled} role="status">
          <span>{NeedsMeText.settledText}</span>
          <Pressable
            kind="text"
            className={styles.acknowledge}
            data-testid="needs-me-ack"
            onClick={onAcknowledge}
          >
            知道了
          </Pressable>
        </div>
      </FoldReveal>
      <div className={styles.face}>
        <textarea
          ref={field}
          className={styles.field}
          placeholder={options ? '补一句（可不写）' : '回答…'}
          aria-label="回答"
          enterKeyHint="send"
          readOnly={isLocked}
          data-testid="needs-me-input"
          value={text}
          onFocus={() => noteFocus(true)}
          onBlur={() => noteFocus(false)}
          onChange={(event) => {
            draft.text.value = event.target.value;
          }}
          onKeyDown={(event) => {
            if (!isEnter(event) || event.shiftKey) return;
            event.preventDefault();
            onSend();
          }}
        />
        <Pressable
          kind="send"
          className={styles.send}
          aria-label="发送回答"
          data-testid="needs-me-send"
          // The keyboard stays until the answer is out.
          onPointerDown={(event) => event.preventDefault()}
          onClick={isSettled ? undefined : onSend}
        >
          <ProjectSendFace ready={isReady === true} busy={spins} />
        </Pressable>
      </div>
    </>
  );
}

/** The face of a button that sends an answer. */
export function ProjectSendFace({ ready, busy }: { ready: boolean; busy: boolean }) {
  return (
    <span className={styles.sendFace} data-ready={ready || undefined}>
      {busy ? <KelvoSpinLoader size={18} /> : <KelvoLineIcon kind="up" size={18} />}
    </span>
  );
}
