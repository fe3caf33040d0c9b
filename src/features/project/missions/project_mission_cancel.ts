/*
 * Words the dialog that asks before a mission is cancelled, and turns a failed request into a
 * sentence plus a flag that tells whether to load the mission again. The dialog takes its task
 * list from `cancelOpenOrdered`, which also fixes what counts as open. Both failure exports share
 * `failOf` and differ only in the words they pass.
 */
import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { MissionView } from '../../../protocol/mission';
import type { ProjectTaskView } from '../../../protocol/project_task';

/*
 * What the member is told before and after cancelling a mission.
 */

export const confirmTitle = ({ name }: MissionView) => `取消 Mission「${name}」？`;

/**
 * `running` is a part of `open`, not added to it: 3 and 1 read as 3 tasks cancelled, 1 of them
 * stopped at once. These endings have a colon because the task list follows.
 */
export function confirmLead(open: number, running: number): string {
  if (open < 1) {
    return '这个 Mission 下已经没有未完成的任务。取消后不能重新开启，新诉求请在会话里发起新的 Mission。';
  }
  const all = `取消后不能重新开启。这 ${open} 个未完成任务会一并取消`;
  return running < 1 ? `${all}：` : `${all}，在途的 ${running} 个会立即终止：`;
}

export function confirmCap({
  hasCard,
  done,
  anyOpen,
}: {
  hasCard: boolean;
  done: number;
  anyOpen: boolean;
}): string {
  // Parts that don't apply are `false` and drop out before joining. The hint about a new mission
  // needs open tasks, since `confirmLead` already gives it when there are none.
  return [
    done > 0 && `已完成的 ${done} 个任务及其产出保留在项目中；`,
    hasCard ? '聚合卡会就地刷新为「已取消」，协调者同步获知。' : '协调者同步获知。',
    anyOpen && '新诉求请在会话里发起新的 Mission。',
  ]
    .filter(Boolean)
    .join('');
}

export function confirmVia({ status }: ProjectTaskView): string {
  if (status === 'in_progress') return '在途 · 将被终止';
  return status === 'queued' ? '排队中' : '待办';
}

export const confirmMore = (count: number) => `以及另外 ${count} 个`;

/** The tasks that end with the mission, those that run first. */
export function cancelOpenOrdered(tasks: readonly ProjectTaskView[]): readonly ProjectTaskView[] {
  // Within a status the given order stays; tasks of any other status are left out.
  return ['in_progress', 'queued', 'todo'].flatMap((status) =>
    tasks.filter((task) => task.status === status),
  );
}

export interface MissionCancelFail {
  readonly text: string;
  /** The mission is not what it was: it should be loaded again. */
  readonly refresh: boolean;
}

export function cancelFail(error: unknown): MissionCancelFail {
  return failOf(error, '没能取消 Mission', '你已经没有取消它的权限');
}

export function swarmFail(error: unknown): MissionCancelFail {
  return failOf(error, '没能切换蜂群并行', '你已经没有更改它的权限');
}

function failOf(error: unknown, act: string, forbidden: string): MissionCancelFail {
  // Anything but an API error leaves both fields undefined, so it falls through to the plain
  // reason without a refresh.
  const { status, code } = error instanceof KelvoApiError ? error : {};
  const refreshed = '，已刷新成最新状态';
  if (status === 400 && code === 'MISSION_INVALID') {
    return { text: `${act}：它的状态已经变了${refreshed}`, refresh: true };
  }
  if (status === 403 && code === 'MISSION_FORBIDDEN') {
    return { text: `${act}：${forbidden}${refreshed}`, refresh: true };
  }
  const text = status === 404 ? '这个 Mission 不存在或已不可见' : FailText.plainReason(error);
  return { text: `${act}：${text}`, refresh: false };
}
