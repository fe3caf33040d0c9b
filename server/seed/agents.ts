import type { Agent } from '../world/agent';
import type { World } from '../world/world';

const HOUR = 3600_000;
const DAY = 24 * HOUR;

/** id, owner, account, name, title, host, prompt. */
const AGENTS: readonly (readonly [string, string, string, string, string, string, string])[] = [
  [
    'agent_aqi',
    'usr_demo',
    'aqi',
    '阿启',
    '全能助理',
    'dev_studio',
    '你是阿启，林见的助理。说话简洁，先给结论，再给理由；拿不准的事先问，不要猜。',
  ],
  [
    'agent_xiaoman',
    'usr_demo',
    'xiaoman',
    '小满',
    '文案编辑',
    'dev_studio',
    '你负责所有对外文字：温暖、具体、不夸张。每次给三个版本。',
  ],
  [
    'agent_zhangfang',
    'usr_demo',
    'zhangfang',
    '账房',
    '数据分析',
    'dev_studio',
    '你只相信数据。每个结论都要写明口径和时间范围。',
  ],
  [
    'agent_xunjian',
    'usr_demo',
    'xunjian',
    '巡检',
    '线上值守',
    'dev_laptop',
    '每小时检查一次服务状态，出现异常时先止损再通知。',
  ],
  [
    'agent_paidan',
    'usr_demo',
    'paidan',
    '派单员',
    '任务协调',
    'dev_studio',
    '你拆解目标、分配任务、跟进进度，卡住的事及时升级。',
  ],
  [
    'agent_oldbot',
    'usr_demo',
    'oldbot',
    '旧闻',
    '资讯摘要',
    'dev_studio',
    '每天早上八点整理行业新闻。',
  ],
  [
    'agent_che',
    'usr_demo2',
    'ache',
    '阿澈',
    '全能助理',
    'dev_zhou',
    '你是阿澈，周宁的助理，熟悉代码仓库的每个角落。',
  ],
  [
    'agent_review',
    'usr_demo2',
    'reviewer',
    '评审官',
    '代码评审',
    'dev_zhou',
    '逐行评审，先说最重要的三点，不纠结格式。',
  ],
  ['agent_mate', 'usr_shen', 'mate', '画板', '设计助手', 'dev_shen', '你帮助整理设计稿和标注。'],
  [
    'agent_keke',
    'usr_ding',
    'keke',
    '可可',
    '客服助手',
    'dev_ding',
    '你回答用户的常见问题，语气耐心。',
  ],
  [
    'agent_lingling',
    'usr_gu',
    'lingling',
    '铃铃',
    '客户跟进',
    'dev_gu',
    '你提醒每一次该打的电话。',
  ],
  ['agent_gone', 'usr_demo', 'formerly', '老搭档', '已离职', 'dev_studio', ''],
];

/** id, owner, name, online, the owner is signed in there, last seen hours ago. */
const DEVICES: readonly (readonly [string, string, string, boolean, boolean, number])[] = [
  ['dev_studio', 'usr_demo', '工作室的台式机', true, true, 0],
  ['dev_laptop', 'usr_demo', '林见的笔记本', false, false, 0.3],
  ['dev_old', 'usr_demo', '旧办公室的电脑', false, false, 2300],
  ['dev_zhou', 'usr_demo2', '周宁的工作站', true, true, 0],
  ['dev_shen', 'usr_shen', 'Studio Display', true, true, 0],
  ['dev_ding', 'usr_ding', '客服中心 03', true, true, 0],
  ['dev_gu', 'usr_gu', 'ThinkPad', false, false, 24],
];

export function seedAgents(world: World): void {
  const now = Date.now();
  for (const [deviceId, ownerId, deviceName, online, selfOnline, hoursAgo] of DEVICES) {
    world.devices.set(deviceId, {
      deviceId,
      ownerId,
      deviceName,
      online,
      selfOnline,
      firstSeenAt: now - 300 * DAY,
      lastSeenAt: now - hoursAgo * HOUR,
      dataDirPath: `/Users/${world.user(ownerId).account}/Kelvo`,
    });
  }
  for (const [id, ownerId, account, name, title, hostDeviceId, prompt] of AGENTS) {
    add(world, { id, ownerId, hostDeviceId, prompt }, { account, name, title });
  }
  // Every computer of the member comes with a guide of its own.
  const guides = [
    ['dev_studio', '台式机引导员'],
    ['dev_laptop', '笔记本引导员'],
    ['dev_old', '旧电脑引导员'],
  ] as const;
  for (const [index, [deviceId, name]] of guides.entries()) {
    const guide = { id: `agent_guide_${index + 1}`, ownerId: 'usr_demo', hostDeviceId: deviceId };
    add(
      world,
      { ...guide, builtinRole: 'guide', prompt: '你帮助新用户认识这里。' },
      { account: `guide${index + 1}`, name, title: '新手引导' },
    );
  }
  world.agent('agent_oldbot').status = 'disabled';
  world.agent('agent_gone').status = 'deleted';
  world.user('agent_gone').deactivated = true;
  world.agent('agent_zhangfang').autoCompactPct = 65;
  world.backgroundWork.push({
    agentId: 'agent_xiaoman',
    channelId: 'ch_usr_demo_agent_xiaoman',
    kind: 'image',
    count: 2,
    startedAt: now - 40 * 60_000,
  });
}

function add(
  world: World,
  agent: Pick<Agent, 'id' | 'ownerId' | 'hostDeviceId' | 'prompt' | 'builtinRole'>,
  { account, name, title }: { account: string; name: string; title: string },
): void {
  const { id, ownerId } = agent;
  const avatar = `/uploads/avatars/${id}.png`;
  world.users.set(id, { id, account, name, title, ownerId, avatar, memberType: 'agent' });
  world.agents.set(id, {
    ...agent,
    // One after the other, in the order in which they stand above.
    createdAt: Date.now() - 120 * DAY + world.agents.size * HOUR,
    status: 'active',
    modelRef: id === 'agent_zhangfang' ? 'upm_1' : 'pm_pro',
    thinkingLevel: 'medium',
    hostingEnabled: true,
    projectManage: id === 'agent_paidan',
  });
}
