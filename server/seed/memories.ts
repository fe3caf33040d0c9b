import { Random } from '../core/random';
import type { World } from '../world/world';

const HOUR = 3600_000;
const FACTS: readonly (readonly [category: string, content: string, aboutUserId?: string])[] = [
  ['person_insight', '林见喜欢先看结论，再看理由', 'usr_demo'],
  ['person_insight', '周宁周四下午固定发版，那段时间不要打扰', 'usr_demo2'],
  ['person_insight', '沈一帆不接受用截图当设计稿', 'usr_shen'],
  ['person_insight', '顾明远的客户大多在上午回消息', 'usr_gu'],
  ['domain_fact', '会员中心改版的目标是续费不超过两步'],
  ['domain_fact', '测试环境每天凌晨两点重启'],
  ['domain_fact', '远山集团的合同里写明了数据要能导出'],
  ['work_method', '周报里的数字都要写明时间范围'],
  ['work_method', '给客户的文字不用感叹号'],
  ['work_method', '改公共模块之前先跑一遍完整回归'],
  ['episodic', '上次发版时短信通道延迟了二十分钟，改用站内通知补发；重要的通知从此都走两条路'],
];
const DIARY: readonly (readonly [trigger: string, text: string])[] = [
  ['nightly', '合并了 4 条重复的记忆，删掉了 2 条已经过期的安排。'],
  ['idle', '把昨天会议的待办归到了各自的人名下，共 7 条，其中 2 条没有负责人。'],
  ['idle', '“续费流程有三步”和新的改版方案矛盾，以新方案为准。'],
  ['catchup', '宿主昨晚没有开机，补做了夜间整理。'],
  ['manual', '按林见的要求，忘掉了关于旧报价的内容。'],
];
/** An agent that has remembered a lot. */
const EXPERIENCED = 'agent_aqi';

/** What the members' agents remember and what they noted down. */
export function seedMemories(world: World): void {
  const random = new Random('memories');
  const now = Date.now();
  for (const { id } of world.agents.values()) {
    const count = id === EXPERIENCED ? 260 : random.between(6, FACTS.length);
    world.memories.set(id, {
      entries: Array.from({ length: count }, (_, index) => {
        const [category, content, aboutUserId] = FACTS[(index * 7) % FACTS.length] ?? [];
        return {
          id: world.ids.next('mem'),
          category,
          content: content ?? '',
          aboutUserId,
          createdAt: now - (index * 7 + random.between(1, 6)) * HOUR,
          sourceChannelName: random.pick(['产品研发大群', '发版小分队', '林见']),
        };
      }),
      diary: Array.from({ length: 70 }, (_, index) => {
        const [trigger, text] = random.pick(DIARY);
        return { at: now - index * 5 * HOUR - random.between(1, 3) * HOUR, trigger, text };
      }),
    });
  }
}
