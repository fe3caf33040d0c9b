import { duration } from '../../../data/people/background_work_text';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type {
  ProjectTaskInputOptions,
  ProjectTaskInputRoute,
} from '../../../protocol/project_task_input';
import * as ProjectFlowText from '../rules/project_flow_text';

/*
 * What the questions to the member say, read as `NeedsMeText.moreText(count)`.
 */

export const moreText = (count: number) => `还有 ${count} 张`;
export const headWord = (waitedMs: number) =>
  `${ProjectFlowText.inputWord('askYou')} · ${duration(waitedMs)}`;

export const settledWord = '不用你回答了';
/** An answer whose receipt was lost may be what settled it: nothing is said of whether it went out. */
export const settledText = '这个问题已经不用你回答了。你写的还在，可以复制留着。';

/** The letter of an answer option. */
export const optionKey = (index: number) => String.fromCharCode(65 + index);
export const foldedOptions = (count: number) => `${count} 个选项，收起键盘再选`;

/** What the member answered, and when. */
export function sentLines(
  at: number,
  { optionIndex, text }: { optionIndex?: number; text?: string },
  options: ProjectTaskInputOptions | undefined,
): readonly string[] {
  const time = ProjectFlowText.clock(at, at);
  const label = optionIndex === undefined ? undefined : options?.options[optionIndex];
  if (optionIndex === undefined || label === undefined) return [`你 ${time} 答了：${text ?? ''}`];
  const chosen = `你 ${time} 选了 ${optionKey(optionIndex)}：${label}`;
  return text ? [chosen, `补一句：${text}`] : [chosen];
}

/** How a question came to the member. */
export interface ProjectViaLine {
  readonly text: string;
  readonly note?: string;
  /** The one who should have answered left it to the member. */
  readonly alert: boolean;
}

export function viaOf(
  {
    task,
    takeOver,
    coordinatorId,
  }: {
    readonly task: ProjectTaskView;
    readonly takeOver: boolean;
    readonly coordinatorId: string | undefined;
  },
  route: ProjectTaskInputRoute | undefined,
  nameOf: (memberId: string) => string,
): ProjectViaLine | undefined {
  const { inputRouteLite: lite } = task;
  if (takeOver) {
    const name = coordinatorId ? nameOf(coordinatorId) : '';
    return { text: ProjectFlowText.inputWord('takeOver', name), alert: false };
  }
  const by = route?.escalation?.by ?? lite?.escalatedBy;
  const passedOnBy = route?.coordinatorId || lite?.coordinatorId || coordinatorId;
  const name = passedOnBy ? nameOf(passedOnBy) : '';
  if (!by || !name) return undefined;
  if (by !== 'coordinator') {
    return { text: ProjectFlowText.inputWord('missed', name), alert: true };
  }
  const note = route?.escalation?.note;
  return { text: ProjectFlowText.inputWord('forwarded', name), note, alert: true };
}
