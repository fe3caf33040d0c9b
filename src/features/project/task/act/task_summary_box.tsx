/*
 * Renders the foot's summary field and the button that finishes the task. The text lives in the
 * draft, and focus and blur are passed on to the foot's writing state through enter and leave. A
 * tap hands the text to actions.complete, whose boolean result decides whether the draft is
 * emptied or the cursor is put into the field.
 */
import { useRef } from 'react';
import { BusyLabel } from '../../../../motion/busy_label';
import { Pressable } from '../../../../motion/pressable';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useSpinning } from '../use_spinning';
import { FootField, keepKeyboard } from './foot_field';
import styles from './task_foot.module.css';
import type { FootBoxProps } from './task_foot_bars';
import type { FootWriting } from './use_foot_writing';

/** Where the member finishes a task of their own. */
export function TaskSummaryBox({
  controller,
  actions,
  draft: { summary: text },
  writing: { enter, leave },
}: Omit<FootBoxProps, 'name'> & { writing: FootWriting }) {
  const isCompleting = useSpinning(controller, 'complete');
  const field = useRef<HTMLTextAreaElement>(null);
  const complete = async () => {
    // Read before the wait, because the draft can change while the request runs.
    const summary = text.value;
    if (await actions.complete(summary)) {
      // Emptied only if unchanged: when "done" was sent and the draft reads "done, see notes" by
      // now, the longer text stays. On false, only a blank summary brings the cursor to the field.
      if (text.value === summary) text.value = '';
    } else if (!summary.trim()) field.current?.focus();
  };
  return (
    <div className={styles.box}>
      <div className={styles.head}>
        <span className={styles.label}>
          交付总结 <i>*</i>
        </span>
      </div>
      <FootField
        ref={field}
        text={text}
        label="交付总结"
        hint="写清做了什么、产出在哪、下游可以直接引用什么——它会作为上下文传给依赖本任务的下游任务"
        onFocus={enter}
        onBlur={leave}
        data-testid="project-task-summary-input"
      >
        <Pressable
          kind="chrome"
          className={styles.complete}
          aria-label="标记完成"
          data-testid="project-task-complete"
          onPointerDown={keepKeyboard}
          onClick={() => void complete()}
        >
          <BusyLabel busy={isCompleting} indicator={<KelvoSpinLoader size={16} />}>
            <span className={styles.completeLabel}>
              <KelvoLineIcon kind="check" size={16} />
              标记完成
            </span>
          </BusyLabel>
        </Pressable>
      </FootField>
    </div>
  );
}
