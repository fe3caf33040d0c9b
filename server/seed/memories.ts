import { Random } from '../core/random';
import type { World } from '../world/world';

const HOUR = 3600_000;
const FACTS: readonly (readonly [category: string, content: string, aboutUserId?: string])[] = [
  ['person_insight', '林见喜欢先看结论，再看理由', 'u_demo'],
  ['person_insight', '周宁周四下午固定发版，那段时间不要打扰', 'u_demo2'],
  ['person_insight', '沈一帆不接受用截图当设计稿', 'u_shen'],
  ['person_insight', '顾明远的客户大多在上午回消息', 'u_gu'],
  ['fact', '会员中心改版的目标是续费不超过两步'],
  ['fact', '测试环境每天凌晨两点重启'],
  ['fact', '远山集团的合同里写明了数据要能导出'],
  ['preference', '周报里的数字都要写明时间范围'],
  ['preference', '给客户的文字不用感叹号'],
  ['lesson', '改公共模块之前先跑一遍完整回归'],
  ['lesson', '短信通道偶尔会延迟，重要通知要有第二条路'],
];
const DIARY: readonly (readonly [trigger: string, text: string])[] = [
  ['私聊', '整理了昨天会议的待办，共 7 条，其中 2 条没有负责人。'],
  ['定时任务', '早上八点发出了日报，数据正常。'],
  ['项目任务', '完成了“梳理现有续费流程的每一步”，发现第三步重复校验。'],
  ['群聊', '有人在群里问发版时间，按群公告回答了。'],
  ['整理记忆', '合并了 4 条重复的记忆。'],
];

/** What the members' agents remember and what they noted down. */
export function seedMemories(world: World): void {
  const random = new Random('memories');
  const now = Date.now();
  for (const { id } of world.agents.values()) {
    world.memories.set(id, {
      entries: random.sample(FACTS, random.between(6, FACTS.length)).map((fact, index) => {
        const [category, content, aboutUserId] = fact;
        return {
          id: world.ids.next('mem'),
          category,
          content,
          aboutUserId,
          createdAt: now - (index * 31 + random.between(1, 20)) * HOUR,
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
