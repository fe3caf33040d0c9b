import type { OfferedModel, Skill } from '../world/catalogue';
import type { World } from '../world/world';

const HOUR = 3600_000;

const THINKING = { low: 'low', medium: 'medium', high: 'high', xhigh: 'extra', max: null };

const MODELS: readonly OfferedModel[] = [
  {
    id: 'pm_pro',
    name: '启屿 Pro',
    vendorId: 'qiyu',
    sellInputPointsPer1M: 24,
    sellOutputPointsPer1M: 96,
    reasoning: true,
    thinkingLevelMap: THINKING,
  },
  {
    id: 'pm_lite',
    name: '启屿 Lite',
    vendorId: 'qiyu',
    sellInputPointsPer1M: 2.5,
    sellOutputPointsPer1M: 10,
    reasoning: false,
  },
  {
    id: 'pm_tide',
    name: 'Tide Large 2',
    vendorId: 'tide',
    sellInputPointsPer1M: 30,
    sellOutputPointsPer1M: 120,
    reasoning: true,
  },
  { id: 'pm_finch', name: 'Finch Mini', vendorId: 'finch', remark: '限时免费', reasoning: false },
  {
    id: 'om_yunshan_1',
    name: 'Tide Large 2',
    vendorId: 'tide',
    remark: '部门额度，工作使用',
    orgId: 'org_yunshan',
    orgName: '云杉科技',
    reasoning: true,
  },
  {
    id: 'om_yunshan_2',
    name: '启屿 Pro',
    vendorId: 'qiyu',
    remark: '仅限客服',
    orgId: 'org_yunshan',
    orgName: '云杉科技',
    reasoning: true,
  },
  ...['Tide Max', 'Tide Swift'].map((name, index) => ({
    id: `sub:tide-${index}`,
    name,
    vendorId: 'tide',
    subscription: { agentId: 'agent_zhangfang', familyKey: 'tide', familyName: 'Tide Plus' },
  })),
];

const SKILLS: readonly (readonly [string, string, string, Skill['level'], string?])[] = [
  ['weekly-report', '周报', '把一周的讨论整理成周报，先结论后数据', 'machine'],
  ['customer-reply', '客户回复', '用客气而明确的语气回复客户', 'machine'],
  ['meeting-notes', '会议纪要', '从录音文字稿里提取决定和待办', 'machine'],
  ['sql-reader', '数据查询', '只读查询常用的业务表', 'agent', 'agent_zhangfang'],
  ['tone-guide', '文案语气', '公司对外文字的语气说明', 'agent', 'agent_xiaoman'],
  ['web-research', '网页调研', '搜索、比较并注明来源', 'builtin'],
  ['spreadsheet', '表格处理', '读写表格文件', 'builtin'],
];

/** Models, skills and timed jobs that the agent screens list. */
export function seedCatalogue(world: World): void {
  world.models.push(...MODELS);
  const now = Date.now();
  for (const [index, [dirName, name, description, level, agentId]] of SKILLS.entries()) {
    const content = `# ${name}\n\n${description}。\n\n## 步骤\n\n1. 先弄清楚要给谁看\n2. 写完读一遍，删掉一半\n3. 数字都注明出处`;
    const skill = { ownerId: 'usr_demo', dirName, name, description, level, agentId, content };
    world.skills.push({ ...skill, readCount: 40 - index * 5, archived: index === 2 });
  }
  const job = { agentId: 'agent_aqi', notify: true, enabled: true, channelName: '产品研发大群' };
  world.cronJobs.push(
    {
      ...job,
      jobId: 'job_1',
      kind: 'recurring',
      text: '整理昨天的讨论，发到群里',
      cron: '0 9 * * 1-5',
      nextRunAtMs: workingDayAtNine(1),
      lastRunAtMs: workingDayAtNine(-1),
      createdAtMs: now - 900 * HOUR,
    },
    {
      ...job,
      jobId: 'job_2',
      kind: 'delay',
      text: '提醒林见交季度计划',
      runAtMs: now + 30 * HOUR,
      nextRunAtMs: now + 30 * HOUR,
      createdAtMs: now - 3 * HOUR,
    },
  );
  const provider = {
    id: 'prov_1',
    ownerId: 'usr_demo',
    name: '自建网关',
    baseUrl: 'https://models.example.com/v1',
    apiKey: 'sk-demo-0123456789',
    authHeader: true,
    createdAt: now - 600 * HOUR,
    updatedAt: now - 600 * HOUR,
  };
  const settings = { modelId: 'finch-pro', name: 'Finch Pro', reasoning: true, vendorId: 'finch' };
  const models = new Map([['upm_1', { id: 'upm_1', settings }]]);
  world.providers.set(provider.id, { ...provider, models });
}

/** The coming one, or with a `step` of -1 the last. */
function workingDayAtNine(step: 1 | -1): number {
  const time = new Date();
  const now = time.getTime();
  time.setHours(9, 0, 0, 0);
  while ((time.getTime() - now) * step <= 0 || time.getDay() % 6 === 0) {
    time.setDate(time.getDate() + step);
  }
  return time.getTime();
}
