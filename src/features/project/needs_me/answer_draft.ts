import { ValueNotifier } from '../../../core/notifier';
import type { ProjectTaskView } from '../../../protocol/project_task';

/** What the member has answered so far to a question. */
export class ProjectAnswerDraft {
  readonly text = new ValueNotifier('');
  /** The place of the chosen option. */
  readonly option = new ValueNotifier<number | undefined>(undefined);
  /** It is on its way and cannot be changed. */
  readonly sending = new ValueNotifier(false);
  /** The cursor stands in its field: the next key is for it. */
  hasFocus = false;

  get isBegun(): boolean {
    return this.option.value !== undefined || this.text.value.trim() !== '';
  }

  /** What there is to send. */
  answerTo({ inputOptions }: ProjectTaskView): { optionIndex?: number; text?: string } | undefined {
    const optionIndex = inputOptions && this.option.value;
    const text = this.text.value.trim() || undefined;
    return optionIndex === undefined && !text ? undefined : { optionIndex, text };
  }

  /** Holds what is written now, whatever becomes of it here. */
  copy(): ProjectAnswerDraft {
    const copy = new ProjectAnswerDraft();
    copy.text.value = this.text.value;
    copy.option.value = this.option.value;
    return copy;
  }

  clear(): void {
    this.text.value = '';
    this.option.value = undefined;
  }
}
