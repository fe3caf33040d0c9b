/*
 * Chooses a ready-made answer for a message. answerTo tries its rules from top to bottom and the
 * first match wins, so their order is part of the behaviour. Some rules return a shared constant,
 * others fill names or words of the message into a text; what matches no rule gets an entry of
 * QUESTIONS or a random piece of advice. The result is plain data: the tool, the questions and the
 * job take effect only when the caller acts on them.
 */
import type { Random } from '../core/random';
import { QUESTIONS } from '../seed/texts/questions';
import type { Question } from '../world/decisions';
import type { Message } from '../world/message';
import type { User } from '../world/user';

/**
 * Read-only throughout, because constants such as TABLE are handed out as the same object each
 * time.
 */
export interface Answer {
  readonly text: string;
  /**
   * Raised as decisions after the text has been written to its end; an answer cut short raises
   * none.
   */
  readonly questions?: readonly Question[];
  /** What the agent does from now on, at the times of `cron`. */
  readonly job?: { readonly text: string; readonly cron: string };
  /** What the agent does before it writes. */
  readonly tool: { readonly name: string; readonly argsSummary: string; readonly doing: string };
}

/** What an agent says to a message: its words choose a table, code, a decision or plain advice. */
export function answerTo(message: Message, agent: User, random: Random): Answer {
  const asked = message.text.trim();
  // Comes first because the chosen option is free text: one that contains 代码 would otherwise bring
  // up the code sample.
  if (message.replyTo?.decisionAsk) return settled(message.replyTo.decisionAsk, asked);
  // From here on the text decides, so other types of message have to leave first.
  if (message.msgType !== 'text') return aboutFile(message);
  // Matches anywhere in the text. A message with both 表格 and 代码 gets the table, as this line
  // stands first.
  if (asked.includes('表格')) return TABLE;
  if (asked.includes('代码')) return CODE;
  if (asked.includes('决策')) return DECISION;
  // The `^` binds the first group alone: a greeting has to open the message, while 介绍一下你自己 may
  // stand anywhere in it.
  if (/^(你好|您好|在吗|hi|hello)|介绍一下你自己/i.test(asked)) return greeting(message, agent);
  // The order of the words counts, and both have to be on one line, since the dot doesn't match a
  // line break.
  if (/整理.*清单/.test(asked)) return TODAY;
  if (/每天.*汇报/.test(asked)) return DAILY_REPORT;
  // QUESTIONS needs the whole trimmed text as its key. Advice is drawn only when there is no
  // entry.
  const text = QUESTIONS.get(asked) ?? random.pick(ADVICE).replaceAll('{问题}', shorten(asked));
  return { text, tool: random.pick(TOOLS) };
}

/**
 * Makes a question fit into a quoted phrase: one leading mention is dropped, line breaks become
 * spaces, and a line of 30 characters is cut to 24 plus the ellipsis.
 */
const shorten = (text: string) => {
  const line = text.replace(/^@\S+\s*/, '').replaceAll('\n', ' ');
  return line.length > 24 ? `${line.slice(0, 24)}…` : line;
};

const TOOLS: readonly Answer['tool'][] = [
  { name: 'read', argsSummary: 'path=docs/需求池.md', doing: '正在翻阅需求池' },
  { name: 'agent_memory', argsSummary: 'query=最近的约定', doing: '正在回忆之前的约定' },
  { name: 'web_search', argsSummary: 'query=同类做法', doing: '正在搜索网页' },
  { name: 'bash', argsSummary: 'git log --since=1.week --oneline', doing: '正在查看本周提交' },
];
/**
 * Taken by position, so reordering TOOLS changes what a greeting shows.
 */
const NO_TOOL_NEEDED = TOOLS[1] as Answer['tool'];

/**
 * `||` rather than `??`, so that an empty title falls back to 助理 too.
 */
const greeting = ({ senderName }: Message, { name, title }: User): Answer => ({
  text: `${senderName}，我在。我是${name}，你的${title || '助理'}，今天可以帮你做这些：\n\n- 把零散的讨论整理成**待办清单**\n- 查数据、跑脚本、写小工具\n- 盯着项目里卡住的事，需要你拍板时来问你\n\n直接说事就行，说得越具体，我做得越快。`,
  tool: NO_TOOL_NEEDED,
});

/**
 * Quotes just the first line of the choice, because bold text can't run over a blank line.
 */
const settled = (ask: string, choice: string): Answer => ({
  text: `收到，「${ask}」按 **${choice.split('\n')[0]}** 来。\n\n我现在就去改排期，改完把变化发在这里，受影响的同事我会逐个通知。`,
  tool: { name: 'edit', argsSummary: 'path=plan/排期.md', doing: '正在更新排期' },
});

/**
 * Every type but `image` is treated as a file, with a general word in place of a missing name.
 */
const aboutFile = ({ msgType, media }: Message): Answer => ({
  text:
    msgType === 'image'
      ? '图我看了。\n\n整体层次是清楚的，有两处可以再收一收：\n\n1. 顶部的留白比正文大，视线会先停在空处\n2. 次要按钮的颜色和主按钮太近，建议降一级\n\n要我直接出一版修改稿吗？'
      : `《${media?.name ?? '文件'}》收到，我先通读一遍。\n\n初步看下来，结论部分写得很扎实，但**第二节的数据口径**和上周的周报对不上，我核对完再给你完整意见。`,
  tool: { name: 'read', argsSummary: `path=${media?.name ?? '附件'}`, doing: '正在查看附件' },
});

const TODAY: Answer = {
  tool: { name: 'read', argsSummary: 'path=日程与项目', doing: '正在翻阅日程和项目' },
  text: `今天的事我按先后排好了：

- [ ] **回答项目里的提问**：会员中心改版有几张单停着等你
- [ ] 定下两件排期上的决策，我已经列在上一条消息里
- [ ] 下午三点发版前，看一眼灰度数据
- [ ] 回顾明远的消息，他在等客户方案

第一件最急，答完我就能接着往下做。`,
};

/**
 * The time stands in three places that have to agree: the tool's summary, the text and the job. `0
 * 9 * * *` means every day at 09:00.
 */
const DAILY_REPORT: Answer = {
  tool: { name: 'cron', argsSummary: '0 9 * * *', doing: '正在设置定时任务' },
  text: `好，从明天起每天早上 9 点，我在这里汇报三件事：

1. 昨天做完了什么
2. 今天打算做什么
3. 哪些事卡住了，需要你来定

不想收的时候说一声，或者在我的档案里取消这个定时任务。`,
  job: { text: '汇报工作进展', cron: '0 9 * * *' },
};

/**
 * A Markdown table needs as many cells in each row as in its head, ten here; `---:` aligns the
 * numbers to the right.
 */
const TABLE: Answer = {
  tool: { name: 'bash', argsSummary: 'python stats/weekly.py --by=team', doing: '正在汇总数据' },
  text: `各条业务线最近一周的情况汇总如下，数据截至今天早上 8 点：

| 业务线 | 负责人 | 新增用户 | 活跃用户 | 留存率 | 订单数 | 客单价 | 退款率 | 本周重点 | 风险 |
|---|---|---:|---:|---:|---:|---:|---:|---|---|
| 会员中心 | 周宁 | 12,480 | 86,210 | 61.2% | 3,945 | ¥128.50 | 1.8% | 续费提醒改版上线 | 短信通道偶发延迟 |
| 内容社区 | 沈一帆 | 30,112 | 214,906 | 47.9% | 1,203 | ¥36.00 | 0.9% | 话题页首屏提速 | 审核人手不足 |
| 企业服务 | 顾明远 | 864 | 9,377 | 83.5% | 412 | ¥5,260.00 | 0.4% | 三家标杆客户验收 | 合同流程偏慢 |
| 海外站 | Emma Lin | 5,731 | 40,018 | 38.6% | 2,266 | $21.90 | 3.1% | Checkout A/B test | 汇率波动 |
| 硬件商城 | 何苗 | 2,045 | 17,650 | 52.3% | 1,870 | ¥899.00 | 2.6% | 双十二备货 | 物流时效 |

**三点观察**

1. 企业服务的留存最高，但新增只有个位数百分比，瓶颈在线索而不在产品。
2. 海外站退款率连续两周上升，主要集中在「尺寸不符」，建议先改尺码说明。
3. 内容社区的增长来自搜索引擎，\`/topic\` 页的收录量翻了一倍。

需要的话我可以把它导出成表格文件，或者每周一自动发一份。`,
};

/**
 * The code in here is text and isn't run. Its backticks are escaped because a bare one would end
 * the template literal.
 */
const CODE: Answer = {
  tool: { name: 'write', argsSummary: 'path=src/retry.ts', doing: '正在写代码' },
  text: `可以这样写：失败后等待时间逐次翻倍，并加一点随机，避免大家同时重试。

\`\`\`ts
export interface RetryOptions {
  readonly attempts?: number;
  readonly baseMs?: number;
  readonly signal?: AbortSignal;
}

/** 反复执行一个任务，直到成功或用完次数。 */
export async function retry<T>(task: () => Promise<T>, options: RetryOptions = {}): Promise<T> {
  const { attempts = 5, baseMs = 300, signal } = options;
  for (let attempt = 1; ; attempt++) {
    try {
      return await task();
    } catch (error) {
      if (attempt >= attempts || signal?.aborted) throw error;
      const wait = Math.min(baseMs * 2 ** (attempt - 1), 10_000) * (0.5 + Math.random());
      await new Promise((resolve) => setTimeout(resolve, wait));
    }
  }
}
\`\`\`

用的时候包一层就行：

\`\`\`ts
const orders = await retry(() => fetchOrders(shopId), { attempts: 3 });
\`\`\`

注意两点：

- 只对**可以安全重复**的请求使用，下单、扣款不要直接包
- 页面关闭时把 \`signal\` 传进来，否则会在后台继续重试`,
};

/**
 * Each `ask` repeats a heading of the text word for word, so change both together.
 */
const DECISION: Answer = {
  tool: { name: 'read', argsSummary: 'path=plan/排期.md', doing: '正在核对排期' },
  text: `我把下个版本的排期过了一遍，有两件事需要你来定：

**1. 登录页改版放在哪个版本？**
放 2.4 能赶上推广活动，但测试只剩三天；放 2.5 更稳。

**2. 旧版导出功能什么时候下线？**
目前每天还有 37 个人在用。

你选好以后我立刻更新排期，并通知相关的同事。`,
  questions: [
    {
      ask: '登录页改版放在哪个版本？',
      options: ['2.4，赶上推广活动', '2.5，多留一周测试', '先不做，看数据再说'],
      recommended: 1,
    },
    {
      ask: '旧版导出功能什么时候下线？',
      options: ['月底直接下线', '保留入口，提示迁移'],
      recommended: 1,
    },
  ],
};

/**
 * Each text holds `{问题}` in quotation marks, where answerTo puts the shortened question. A new
 * entry without it would still work, but wouldn't mention what was asked.
 */
const ADVICE: readonly string[] = [
  `关于「{问题}」，我的建议是先小范围试，再决定要不要全量。

具体分三步：

1. **今天**：挑 5% 的用户打开开关，只看两个指标——完成率和投诉量
2. **后天**：数据没有变差就放到 30%，同时把客服话术准备好
3. **下周一**：全量，旧逻辑保留一个版本，方便随时退回

> 最容易出问题的不是新功能本身，而是老用户找不到原来的入口。

我可以先把开关和监控搭好，你看行不行？`,
  `我查了一下，「{问题}」这件事上个月讨论过一次，当时的结论是先不动，理由有两个：接口还没稳定，测试环境也不够用。

现在这两个条件都变了：

- 接口在上周三冻结，文档已经同步
- 测试环境多了两台机器，排队时间从 40 分钟降到 **6 分钟**

所以可以重新启动。工作量我估了一下，前端两天，后端一天半，联调半天。要不要排进这个迭代？`,
  `明白。「{问题}」可以拆成三块来看：

### 现在是什么情况
大部分人卡在第二步，平均停留 48 秒，远高于其他步骤。

### 为什么会这样
提示语写的是系统的说法，不是用户的说法。比如“凭证校验失败”，其实就是“验证码过期了”。

### 怎么改
先改文案，不动流程。文案一天就能上线，如果完成率能回到 80% 以上，后面的重构就可以缓一缓。

我已经把现有的 23 条提示语列出来了，需要的话发给你一起过。`,
  `可以，我来跟进。「{问题}」涉及的人有点多，我先做这几件事：

- [x] 把相关的讨论记录找齐
- [ ] 和设计确认最新的稿子
- [ ] 约明天下午 3 点半的短会，15 分钟
- [ ] 会后把结论发到群里

有进展我会直接在这里说，不用专门来问。`,
  `简单说：**能做，但不建议这周做。**

这周五要发版，现在改动公共模块，回归测试至少要多跑一轮。「{问题}」影响的用户不到 2%，晚三天没有实际损失。

我会在下周一上午开工，周二给你看第一版。如果业务上等不了，告诉我截止时间，我来想临时方案。`,
];
