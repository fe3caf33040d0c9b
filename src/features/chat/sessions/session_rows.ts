/*
 * Turns guides, sessions and project options into plain rows for the two switch sheets. Nothing
 * here keeps state, and now comes from the caller rather than from the clock. sessionRows sets the
 * order and hands each option to sessionRow, which finds its bucket and unread count by scope.
 */
import * as ChatListTime from '../../../core/chat_list_time';
import type { DmSessionState } from '../../../data/messages/chat_session_store';
import { plainScope } from '../../../data/messages/timeline';
import * as HostBannerRule from '../../../data/people/host_banner_rule';
import type { DmProjectOption } from '../../../protocol/dm_project';
import type { GuideAgentLite } from '../../../protocol/guide_agent';

/** What the sheets list that lead to another device, and to another session of a chat. */

export interface DeviceRow {
  readonly agentId: string;
  readonly title: string;
  readonly subtitle: string;
  readonly online: boolean;
  readonly current: boolean;
}

export interface SessionRow {
  /** A project's id, or "none" for the everyday session. */
  readonly scope: string;
  readonly title: string;
  readonly subtitle: string;
  readonly current: boolean;
  /** The project has no messages in this chat yet. */
  readonly unstarted: boolean;
  readonly unread: number;
}

export function deviceRow(agent: GuideAgentLite, channelId: string): DeviceRow {
  const { id, dmChannelId, hostDeviceId, hostDeviceOnline } = agent;
  const online = hostDeviceOnline === true;
  const state = online ? '在线' : '离线 · 可查看历史';
  return {
    agentId: id,
    title: hostDeviceId ? HostBannerRule.deviceNameOf(agent) : '未绑定设备',
    subtitle: hostDeviceId ? state : '未绑定设备 · 待安置',
    online,
    current: dmChannelId === channelId,
  };
}

/** The sessions that a search has found; without a query the everyday one and the current one come first. */
export function sessionRows(
  session: DmSessionState,
  options: readonly DmProjectOption[],
  { searching, now }: { searching: boolean; now: Date },
): readonly SessionRow[] {
  const { scope, projectName } = session;
  const first: DmProjectOption[] = [];
  if (!searching) {
    first.push({ projectId: plainScope, name: '日常聊天' });
    // The current project may lie on a page that is not fetched yet. It is added only when the
    // options lack it, or its scope would appear twice.
    if (scope !== plainScope && !options.some(({ projectId }) => projectId === scope)) {
      first.push({ projectId: scope, name: projectName || scope });
    }
  }
  return [...first, ...options].map((option) => sessionRow(session, option, now));
}

function sessionRow(
  { scope: currentScope, buckets, unread }: DmSessionState,
  { projectId: scope, name: title }: DmProjectOption,
  now: Date,
): SessionRow {
  const current = scope === currentScope;
  // A bucket without a projectKey belongs to the everyday session, so it is matched under
  // plainScope.
  const bucket = buckets.find(({ projectKey = plainScope }) => projectKey === scope);
  // A current project without a bucket is not unstarted; it reads as a new session instead.
  const unstarted = scope !== plainScope && !current && !bucket;
  const subtitle = () => {
    if (unstarted) return '未开始';
    if (bucket) return `最后活跃 ${sessionTime(bucket.lastTs, now)}`;
    return current ? '新会话' : '';
  };
  // The current session reports 0 unread, whatever the map holds for it.
  return {
    scope,
    title,
    subtitle: subtitle(),
    current,
    unstarted,
    unread: current ? 0 : (unread.get(scope) ?? 0),
  };
}

function sessionTime(ms: number, now: Date): string {
  // A time ahead of now gives a negative difference and ends up here as well.
  if (now.getTime() - ms < 60_000) return '刚刚';
  const isToday = new Date(ms).toDateString() === now.toDateString();
  return `${isToday ? '今天 ' : ''}${ChatListTime.listTimestamp(ms, now)}`;
}

/**
 * Order and length decide which colour a project gets, so a change to either recolours tiles.
 */
const tileColours = [
  'var(--category-purple)',
  'var(--category-teal)',
  'var(--category-orange)',
  'var(--category-indigo)',
  'var(--category-cyan)',
] as const;

/** The colour of a project's tile, the same everywhere. */
export function tileColourOf(projectId: string): string | undefined {
  let hash = 0;
  for (let index = 0; index < projectId.length; index++) {
    // The mask keeps the hash within 31 bits: never negative, so the index stays inside the list,
    // and small enough for 31 * hash to be exact. For "ab" it goes 97, then 98 + 31 * 97 = 3105,
    // and 3105 % 5 = 0 gives the first colour.
    hash = (projectId.charCodeAt(index) + 31 * hash) & 0x7fffffff;
  }
  return tileColours[hash % tileColours.length];
}
