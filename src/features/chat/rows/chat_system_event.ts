import { asInt, asMap, asText } from '../../../core/wire_json';

const kinds = ['sessionStop', 'sessionReset', 'rollback'] as const;

/** What somebody did to an agent's conversation. */
export interface ChatSystemEventVm {
  readonly sysEvent: (typeof kinds)[number];
  readonly actorName: string;
  readonly agentName: string;
  readonly projectName?: string;
  /** How many messages a rollback took back. */
  readonly recalledCount?: number;
}

/** The event that a system message tells of; undefined when it is a plain text. */
export function parse(payload: unknown): ChatSystemEventVm | undefined {
  const map = asMap(payload);
  const sysEvent = kinds.find((kind) => kind === map?.sysEvent);
  const actorName = asText(map?.actorName);
  const agentName = asText(map?.agentName);
  if (!sysEvent || actorName === undefined || agentName === undefined) return undefined;
  const projectName = asText(map?.projectName);
  return { sysEvent, actorName, agentName, projectName, recalledCount: asInt(map?.recalledCount) };
}

/** Stands across a direct chat, where it is plain who did it to whom. */
export function dividerLabel(event: ChatSystemEventVm): string {
  if (event.sysEvent !== 'rollback') return `会话已重建${projectSuffix(event)}`;
  const count = recalled(event);
  return `已回滚到此处${count && ` · 撤回 ${count} 条消息`}${projectSuffix(event)}`;
}

/** What stands between the names of the actor and of the agent, and what follows. */
export function auditParts(event: ChatSystemEventVm): readonly [middle: string, tail: string] {
  const suffix = projectSuffix(event);
  switch (event.sysEvent) {
    case 'sessionStop':
      return [' 停止了 ', ` 的当前工作${suffix}`];
    case 'sessionReset':
      return [' 重建了与 ', ` 的会话${suffix}`];
    case 'rollback': {
      const count = recalled(event);
      return [' 回滚了与 ', ` 的会话${count && `（撤回 ${count} 条消息）`}${suffix}`];
    }
  }
}

function recalled({ recalledCount = 0 }: ChatSystemEventVm): string {
  return recalledCount >= 1 ? String(recalledCount) : '';
}

function projectSuffix({ projectName }: ChatSystemEventVm): string {
  return projectName ? ` · ${projectName}` : '';
}
