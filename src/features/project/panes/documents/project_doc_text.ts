import * as TimeStampUtil from '../../../../core/time_stamp_util';

/*
 * What the tabs with a project's texts and their editor say, read as `ProjectDocText.bgMeta(true, false)`.
 */

export const savedAt = (ms: number) => `上次保存 ${TimeStampUtil.formatDateTime(ms)}`;

export function bgMeta(dirty: boolean, empty: boolean): string {
  const then = '保存后注入给项目内全部数字同事的会话上下文';
  return changed(dirty) + (empty ? `尚未填写——${then}` : then);
}

/** `at` is when a text that says something was saved. */
export function envMeta(dirty: boolean, at: number | undefined): string {
  const empty = '尚未填写——留空则你名下数字同事在本项目的会话不附加本地环境段';
  return changed(dirty) + (at === undefined ? empty : savedAt(at));
}

const changed = (dirty: boolean) => (dirty ? '已修改 · ' : '');
