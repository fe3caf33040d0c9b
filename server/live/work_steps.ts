import type { StoredFile } from '../world/files';
import type { World } from '../world/world';
import type { Answer } from './answers';

/** Something that an agent does before it answers. */
export interface WorkStep {
  readonly tool: string;
  readonly args: string;
  /** In words for the agent's status. */
  readonly doing: string;
  /** What it considers first. */
  readonly thought?: string;
  /** Times the natural time of a tool; 1 when absent. */
  readonly effort?: number;
  /** Why the first try fails. */
  readonly failsFirst?: string;
  readonly makes?: 'chart' | 'report';
}

/** Most messages take a look or two; who asks for an inspection (巡检) gets a long, busy one. */
export function workFor(asked: string, { tool }: Answer): readonly WorkStep[] {
  const { name, argsSummary: args, doing } = tool;
  const main = { tool: name, args, doing };
  if (asked.includes('巡检')) return [RECALL, main, ...INSPECTION];
  if (asked.includes('表格')) return [{ ...main, effort: 2, makes: 'report' }];
  if (asked.length > 12) return [RECALL, main];
  return [main];
}

const RECALL: WorkStep = {
  thought: '先看看以前有没有聊过这件事，免得重复问；再去查现在的情况，最后给一个能直接执行的建议。',
  tool: 'agent_memory',
  args: 'query=相关的约定',
  doing: '正在回忆之前的约定',
  effort: 0.5,
};

const SERVICES = ['会员', '订单', '支付', '消息', '搜索', '内容', '库存', '物流', '报表', '网关'];

const INSPECTION: readonly WorkStep[] = [
  {
    tool: 'bash',
    args: 'ssh monitor-02 uptime',
    doing: '正在连接监控机',
    failsFirst: '连接超时：monitor-02 没有在 10 秒内应答',
    effort: 2,
  },
  ...SERVICES.flatMap((service): WorkStep[] => [
    {
      tool: 'read',
      args: `path=logs/${service}/error.log`,
      doing: `正在看${service}服务的日志`,
      effort: 0.3,
    },
    {
      tool: 'bash',
      args: `healthcheck --service=${service}`,
      doing: `正在检查${service}服务`,
      effort: 0.4,
    },
  ]),
  {
    thought:
      '十个服务里只有搜索的延迟偏高。\n从日志看，慢请求集中在每小时的第 5 分钟，和索引合并的时间一致。\n先确认磁盘有没有打满，再看是不是合并任务排得太密。\n如果是后者，把间隔从 1 小时改成 2 小时就够了，不需要扩容。\n这件事不急，写进报告里，由值班的同事决定。',
    tool: 'mcp_call',
    args: 'server=grafana toolName=query_range expr=disk_usage',
    doing: '正在查询磁盘用量',
  },
  {
    tool: 'generate_image',
    args: '各服务延迟分布图',
    doing: '正在画延迟分布图',
    effort: 3,
    makes: 'chart',
  },
  { tool: 'write', args: 'path=reports/数据汇总.csv', doing: '正在汇总结果', makes: 'report' },
];

/** Puts what a step made where members can fetch it. */
export function keepProduct(world: World, placeId: string, kind: NonNullable<WorkStep['makes']>) {
  const file = kind === 'chart' ? chart(world) : report(world);
  if (!file) return undefined;
  const { url, name, body, mime } = file;
  const id = world.ids.next('att');
  world.attachments.set(id, { url, fileName: name, placeId });
  return { id, name, size: body.length, mime };
}

function chart({ files }: World) {
  const url = '/uploads/pictures/IMG_2062.png';
  const picture = files.get(url);
  return picture && { ...picture, url, name: '延迟分布图.png' };
}

function report({ files }: World): StoredFile & { url: string } {
  const rows = SERVICES.map((service, i) => `${service},${99.99 - i / 100}%,${80 + 7 * i}`);
  const file = {
    // The mark at its beginning tells spreadsheets how the text is encoded.
    body: Buffer.from(`\ufeff服务,可用率,延迟（毫秒）\n${rows.join('\n')}\n`),
    name: '数据汇总.csv',
    mime: 'text/csv',
  };
  return { ...file, url: files.add(file) };
}
