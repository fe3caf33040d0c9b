import { Emitter, ValueNotifier } from '../../../../core/notifier';
import { type Provider, provider } from '../../../../core/providers';
import { optionalInteger, optionalText, record, text } from '../../../../core/record';
import { isDoneWith, type ProjectTaskView } from '../../../../protocol/project_task';
import { isReplyOf } from '../../../../protocol/project_task_input';
import { ProjectAnswerDraft } from '../../needs_me/answer_draft';
import { type PerTask, perTask } from './per_task';
import { type KeptText, taskTexts } from './task_texts';

const KeptDraft = record({
  question: optionalText(),
  answer: text(),
  option: optionalInteger(),
  note: text(),
  summary: text(),
});

/** Tells a task's questions apart; undefined when it asks nothing. */
export function questionKeyOf(task: ProjectTaskView | undefined): string | undefined {
  if (!task?.waitingInput) return undefined;
  return `${task.waitingSince ?? 0}:${task.waitingQuestion ?? task.questionPreview ?? ''}`;
}

/**
 * The board and the task's page lag behind each other, and boards bring only the beginning of a question: when it was
 * asked tells most.
 */
function isNews(task: ProjectTaskView, known: string | undefined): boolean {
  const question = questionKeyOf(task);
  const knownAt = Number.parseInt(known ?? '0', 10);
  // It asks nothing: not yet, or no more.
  if (question === undefined) return known !== undefined && task.updatedAt >= knownAt;
  const at = task.waitingSince ?? 0;
  return at > 0 && knownAt > 0 ? at > knownAt : question !== known;
}

/**
 * What the member has begun to write about a task: in the foot of its page, or above the board, where the answer is the
 * same. It waits there, also for the next page.
 */
export class TaskDraft {
  readonly answer = new ProjectAnswerDraft();
  readonly note = new ValueNotifier('');
  readonly summary = new ValueNotifier('');
  /** The words of each note that goes out. */
  readonly notesTaken = new Emitter<string>();
  /** What was kept is there. */
  readonly loaded: Promise<void>;
  readonly #kept: KeptText;
  /** What the answer is for. */
  #question: string | undefined;
  #isLoaded = false;
  /** Follows the newest state that came before what was kept. */
  #catchUp = () => {};

  constructor(kept: KeptText) {
    this.#kept = kept;
    this.loaded = this.#load();
  }

  /**
   * Call it with every state of the task. An answer belongs to its question: when somebody else was faster, its words
   * become a note, in which they can still reach the agent.
   */
  follow(task: ProjectTaskView, memberId: string): void {
    if (!this.#isLoaded) {
      this.#catchUp = () => this.follow(task, memberId);
      return;
    }
    if (isDoneWith(task, this.summary.value)) this.summary.value = '';
    // An answer on its way decides itself what becomes of it.
    if (this.answer.sending.value || !isNews(task, this.#question)) return;
    const isOld = this.#question !== undefined;
    this.#question = questionKeyOf(task);
    if (!isOld) return;
    // As it stands: the member may be in the middle of it.
    const text = this.answer.text.value;
    const words = text.trim();
    // The server may have taken it, though its reply was lost.
    if (words && !isReplyOf(task.lastInputReply, memberId, words)) {
      this.note.value = [this.note.value.trimEnd(), text].filter(Boolean).join('\n');
    }
    this.answer.clear();
    this.#keep();
  }

  /** From now on it is among the notes, whatever becomes of it. */
  takeNote(): string {
    const { value: text } = this.note;
    this.note.value = '';
    this.notesTaken.emit(text);
    return text;
  }

  async #load(): Promise<void> {
    const kept = await this.#kept.read();
    if (kept) {
      const { question, answer, option, note, summary } = KeptDraft.fromJson(JSON.parse(kept));
      this.#question = question;
      this.answer.text.value ||= answer;
      this.answer.option.value ??= option;
      this.note.value ||= note;
      this.summary.value ||= summary;
    }
    this.#isLoaded = true;
    const { text, option } = this.answer;
    for (const part of [text, option, this.note, this.summary]) part.listen(() => this.#keep());
    // At once, so that nobody sees what is of no use any more.
    this.#catchUp();
  }

  #keep(): void {
    const draft = {
      question: this.#question,
      answer: this.answer.text.value,
      option: this.answer.option.value,
      note: this.note.value,
      summary: this.summary.value,
    };
    const isEmpty = !this.answer.isBegun && !draft.note.trim() && !draft.summary.trim();
    this.#kept.write(isEmpty ? '' : JSON.stringify(draft));
  }
}

export const taskDrafts: Provider<PerTask<TaskDraft>> = provider('taskDrafts', (ref) => {
  const texts = ref.get(taskTexts);
  return perTask(ref, (taskId) => new TaskDraft(texts.of(`draft/${taskId}`)));
});
