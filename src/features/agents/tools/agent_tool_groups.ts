/** Something that an agent can be allowed to do. */
export interface AgentToolGroup {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly note?: string;
  /** What the member should know before they allow it. */
  readonly warning?: string;
  /** Another one without which this one cannot work. */
  readonly requires?: string;
}

export const basicTools: readonly AgentToolGroup[] = [
  { id: 'read', label: '读取文件', description: '读取本机文件内容' },
  { id: 'write', label: '写入文件', description: '新建或覆盖本机文件' },
  { id: 'edit', label: '编辑文件', description: '精准修改本机文件' },
  { id: 'bash', label: '执行命令', description: '运行终端命令' },
  { id: 'web', label: '网页搜索', description: '搜索互联网信息' },
  { id: 'fetch', label: '网页抓取', description: '抓取指定网页内容' },
  { id: 'cron', label: '定时任务', description: '定时或延时主动工作' },
  {
    id: 'my_skills',
    label: '管理技能',
    description: 'Agent 自装/卸载技能（私有或共享给你名下全员）',
  },
  {
    id: 'media',
    label: '媒体生成',
    description: '生成图片、视频、语音、音乐',
    note: '可用模型与通路在「我的 → 媒体模型配置」中按账号统一选择',
  },
  { id: 'mcp', label: 'MCP 外部工具', description: '调用已配置的 MCP 服务' },
  {
    id: 'codemode',
    label: '代码执行模式',
    description:
      '让 Agent 用一小段脚本一次调用多个工具，适合浏览器多步操作、查资料汇总、批量查询；开启后每次请求会多带一点说明',
  },
];

export const advancedTools: readonly AgentToolGroup[] = [
  {
    id: 'playwright',
    label: '浏览器自动化',
    description: '操作浏览器访问网页（出网且可交互）',
    warning:
      '开启后该 Agent 可自主操作浏览器访问互联网页面（出网且可交互：点击、填表、提交）。它可能接触不受控的外部内容并代你执行网页操作，请确认你信任该 Agent 的角色设定。',
  },
  {
    id: 'playwright_cdp',
    label: '连接我的 Chrome',
    description:
      '让 Agent 通过 CDP 连接你已开启远程调试的 Chrome，使用你的登录态操作网页（需先开启浏览器自动化）',
    warning:
      '开启后该 Agent 可通过 CDP 连接你本机已开启远程调试（chrome://inspect/#remote-debugging）的真实 Chrome，携带你的登录态（邮箱、代码仓库、内部系统等）浏览和操作网页；首次连接需在 Chrome 弹窗点一次允许。请确认你信任该 Agent 的角色设定。',
    requires: 'playwright',
  },
  {
    id: 'web_private',
    label: '允许访问本机/内网',
    description:
      '允许该 Agent 访问 localhost 与内网地址（如你本机的开发服务）；网址携带密钥仍会被拦截',
    warning:
      '开启后该 Agent 抓取网页或操作浏览器时可访问 localhost 与内网 IP 地址（如你本机的开发服务、局域网内的管理后台、路由器等），相当于向它开放内网探测面，访问目标不再局限于公网。网址携带密钥的请求仍会被拦截。请确认你信任该 Agent 的角色设定。',
  },
  {
    id: 'agent_manage',
    label: 'Agent 管理',
    description: '创建、修改、删除你名下的其他 Agent（高权面）',
    warning:
      '开启后该 Agent 可创建、修改、删除你名下的其他 Agent（高权限操作面）。仅在明确需要它代管 Agent 时开启。',
  },
];

const allTools = [...basicTools, ...advancedTools];

/** What an agent may use until its owner has chosen. */
export const defaultTools: readonly string[] = [
  'read',
  'write',
  'edit',
  'bash',
  'web',
  'fetch',
  'cron',
  'media',
  'mcp',
  'my_skills',
  'playwright',
  'playwright_cdp',
  'web_private',
];

export function isLocked({ requires }: AgentToolGroup, enabled: ReadonlySet<string>): boolean {
  return requires !== undefined && !enabled.has(requires);
}

export function requiresText({ requires }: AgentToolGroup): string {
  const needed = allTools.find(({ id }) => id === requires);
  return `需先开启「${needed?.label}」`;
}

/** Those of the enabled ones that cannot work without it. */
export function dependantsOf(
  group: AgentToolGroup,
  enabled: ReadonlySet<string>,
): readonly AgentToolGroup[] {
  return allTools.filter(({ id, requires }) => requires === group.id && enabled.has(id));
}
