/*
 * Puts a tool's name, its argument summary, a duration and a turn count into the form in which a
 * work session shows them. The table groups tools that share a label and an icon; it is spread
 * once, at load, into a map by tool name.
 */
import type { WorkSessionSnapshot } from '../../../protocol/work_session';
import type { ChatIconKind } from '../../../widgets/icons/chat_icon';

/** What a known tool does, in words. */
export interface WorkToolVerb {
  readonly label: string;
  readonly icon: ChatIconKind;
}

const verbs: readonly (readonly [label: string, icon: ChatIconKind, tools: string])[] = [
  ['读取文件', 'doc', 'read'],
  ['写入文件', 'doc', 'write'],
  ['修改文件', 'doc', 'edit'],
  ['执行命令', 'terminal', 'bash'],
  ['搜索网页', 'search', 'web_search'],
  ['抓取网页', 'globe', 'web_fetch'],
  ['定时任务', 'retry', 'cron'],
  ['发送文件', 'doc', 'send_file kelvo_send_file'],
  ['跨频道发消息', 'sendPlane', 'kelvo_send_message'],
  ['查询组织架构', 'projectBox', 'kelvo_query_org'],
  ['查询用户档案', 'user', 'kelvo_query_user'],
  ['生成图片', 'image', 'generate_image'],
  ['生成视频', 'film', 'generate_video'],
  ['生成语音', 'music', 'generate_speech'],
  ['生成音乐', 'music', 'generate_music'],
  ['调用外部工具', 'grid', 'mcp_call'],
  [
    '查看/配置外部工具',
    'grid',
    'mcp_auth mcp_list_servers mcp_list_tools mcp_get_server_config mcp_update_server_config',
  ],
  ['管理 Agent', 'bot', 'agent_manage'],
  ['管理技能', 'book', 'my_skills'],
  ['记忆读写', 'archive', 'agent_memory'],
  ['整理记忆', 'archive', 'memory_manage'],
  ['打开网页', 'globe', 'browser_open'],
  ['访问网页', 'globe', 'browser_goto browser_back browser_reload'],
  [
    '操作网页',
    'globe',
    'browser_click browser_type browser_press browser_hover browser_select browser_scroll browser_wait',
  ],
  [
    '读取网页',
    'globe',
    'browser_snapshot browser_find browser_extract_text browser_screenshot browser_evaluate browser_console',
  ],
  ['关闭浏览器', 'close', 'browser_close browser_close_all'],
];

/**
 * Splits the third entry at single spaces: `browser_close browser_close_all` becomes two keys with
 * the same verb. A tool listed twice would take the later row.
 */
const verbOf: ReadonlyMap<string, WorkToolVerb> = new Map(
  verbs.flatMap(([label, icon, tools]) =>
    tools.split(' ').map((tool) => [tool, { label, icon }] as const),
  ),
);

/**
 * The whole name must match, case included; an unlisted tool gives undefined.
 */
export function toolVerb(toolName: string): WorkToolVerb | undefined {
  return verbOf.get(toolName);
}

/** The external tool that "mcp_call" was given. */
export function mcpToolName(argsSummary = ''): string | undefined {
  // The key counts only at the start or after white space, and its value ends at the next:
  // `server=x toolName=search q=1` gives `search`.
  return /(?:^|\s)toolName=(\S+)/.exec(argsSummary)?.[1];
}

/**
 * Seconds are never turned into minutes: 90000 gives `90.0 秒`, and 40 gives `0.0 秒`.
 */
export function formatDuration(ms: number): string {
  return `${(ms / 1000).toFixed(1)} 秒`;
}

/** The running turn counts too. */
export function displayTurnCount({ turnCount, state }: WorkSessionSnapshot): number {
  // The comparison becomes 1 or 0: a count of 3 shows as 4 while executing.
  return turnCount + Number(state === 'executing');
}
