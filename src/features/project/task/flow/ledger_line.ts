import * as TimeStampUtil from '../../../../core/time_stamp_util';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import {
  currentQuestion,
  knownActorName,
  type ProjectTaskActivityContext,
} from './activity_context';

/** An event of the work itself, for those who cannot watch the work. */
export interface ProjectTaskLedgerLine {
  readonly text: string;
  /** The text is somebody's own, and perhaps long. */
  readonly clamp: boolean;
}

/** Undefined for events that are not about the work. */
export function ledgerLine(
  event: ProjectTaskEventView,
  context: ProjectTaskActivityContext,
): ProjectTaskLedgerLine | undefined {
  const name = knownActorName(event, context.knownNameOf) ?? event.actorId;
  const plain = (text: string) => ({ text, clamp: false });
  switch (event.event) {
    case 'started':
      return plain(`${name} 开始执行任务${event.autoStarted ? ' · 队首自动开工' : ''}`);
    case 'execAlert':
      return plain('连续 3 次未能推进，系统自动重试');
    case 'execRecovered':
      return plain('已恢复推进');
    case 'inputRequested':
      return {
        text: event.question ?? currentQuestion(event, context) ?? '请求人工输入',
        clamp: true,
      };
    case 'inputReplied':
      return { text: `${name}：${event.replyText ?? '回答已注入执行会话'}`, clamp: true };
    default:
      return undefined;
  }
}

/** Without the year. */
export const ledgerTime = (ts: number) => TimeStampUtil.formatDateTime(ts).slice(5);
