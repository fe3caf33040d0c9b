import { withoutMarks } from '../../../core/strip_markdown';
import { two } from '../../../core/time_stamp_util';
import type { ObservedAttachmentRef, WorkSessionEvent } from '../../../protocol/work_session';
import { fileSize } from '../../chat/model/chat_format_util';
import type { ObserveArtifactVm, ObserveStepVm, ObserveToolVm } from './observe_rows';
import * as WorkToolPresenter from './work_tool_presenter';

/*
 * What each event of a work session looks like as a row. Rows of a turn are added at its end, so each begins as the
 * tail of its card.
 */

const eventLabels: ReadonlyMap<string, string> = new Map([
  ['tool_end', '工具完成'],
  ['tool_result', '工具完成'],
  ['thinking', '思考'],
  ['retry', '自动重试'],
  ['stream', '流式输出'],
  ['error', '错误'],
]);

/** The agent's own words, which it writes in markdown. */
const writtenTypes: ReadonlySet<string> = new Set(['assistant_text', 'thinking']);

const failedMark = '（失败）';

/** The local time of day. */
export function clock(ms: number): string {
  const at = new Date(ms);
  return [at.getHours(), at.getMinutes(), at.getSeconds()].map(two).join(':');
}

export function stepRowOf({ type, detail = '', ts }: WorkSessionEvent): ObserveStepVm {
  const row = {
    kind: 'step',
    chrome: 'tail',
    whoText: '',
    detailText: writtenTypes.has(type) ? withoutMarks(detail) : detail,
    timeText: clock(ts),
    expanded: false,
  } as const;
  if (type === 'assistant_text') return { ...row, typeText: '回复', tone: 'reply' };
  if (type === 'steer') {
    return { ...row, ...spokenBy(withoutMarks(detail)), typeText: '插话', tone: 'steer' };
  }
  const tone = type === 'retry' || type === 'error' ? 'warn' : 'normal';
  return { ...row, typeText: eventLabels.get(type) ?? type, tone };
}

/** "周宁: 先看登录" */
function spokenBy(detail: string): { whoText: string; detailText: string } {
  const end = detail.indexOf(': ');
  return end > 0
    ? { whoText: detail.slice(0, end), detailText: detail.slice(end + 2) }
    : { whoText: '', detailText: detail };
}

/** By this name the end of a tool finds its beginning. */
export function startedTool({ tool, detail }: WorkSessionEvent): string {
  return tool?.name.trim() || detail?.trim() || '';
}

/** Empty when the event doesn't tell. */
export function endedTool({ tool, detail = '' }: WorkSessionEvent): string {
  const told = detail.endsWith(failedMark) ? detail.slice(0, -failedMark.length) : detail;
  return tool?.name.trim() || told.trim();
}

export function toolRowOf(event: WorkSessionEvent): ObserveToolVm {
  const name = startedTool(event);
  const args = event.tool?.argsSummary;
  const verb = WorkToolPresenter.toolVerb(name);
  const external = name === 'mcp_call' ? WorkToolPresenter.mcpToolName(args) : undefined;
  return {
    kind: 'tool',
    chrome: 'tail',
    icon: verb?.icon ?? 'pulse',
    label: external ?? verb?.label ?? (name || '（未知工具）'),
    rawName: verb ? name : '',
    status: 'running',
    statusText: runningText(0),
    startText: `开始：${clock(event.ts)}`,
    argsText: args ? `参数：${args}` : '',
    stateText: '状态：执行中…（结果不出宿主，仅留痕工具名与参数摘要）',
    errorText: '',
    expanded: false,
  };
}

export function runningText(ms: number): string {
  return `正在执行（已 ${Math.max(0, Math.round(ms / 1000))} 秒）`;
}

/** What the end of a tool changes on its row. */
export function toolOutcome(
  { tool, detail = '', ts }: WorkSessionEvent,
  startedAt: number,
): Pick<ObserveToolVm, 'status' | 'statusText' | 'stateText' | 'errorText'> {
  const failed =
    tool?.outcome === undefined ? detail.endsWith(failedMark) : tool.outcome === 'fail';
  const took = WorkToolPresenter.formatDuration(Math.max(0, tool?.durationMs ?? ts - startedAt));
  return {
    status: failed ? 'fail' : 'ok',
    statusText: `${failed ? '失败' : '完成'} · ${took}`,
    stateText: `结束：${clock(ts)} · ${failed ? '失败' : '成功'} · 耗时 ${took}`,
    errorText: (failed && tool?.errorSummary?.trim()) || '',
  };
}

export function isPicture({ mime }: ObservedAttachmentRef): boolean {
  return mime?.startsWith('image/') ?? false;
}

/** `number` counts the pictures: their own names say little. */
export function artifactRowOf(file: ObservedAttachmentRef, number: number): ObserveArtifactVm {
  const isImage = isPicture(file);
  const size = file.size === 0 ? '0 B' : file.size && fileSize(file.size);
  return {
    kind: 'artifact',
    chrome: 'tail',
    attachmentId: file.id,
    name: isImage ? `图片 ${number}` : file.name || '产物文件',
    metaText: [isImage && file.name, size].filter(Boolean).join(' · '),
    isImage,
  };
}
