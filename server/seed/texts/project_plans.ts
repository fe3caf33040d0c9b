/** What the projects are about: missions with their tasks, and tasks beside them. */
export interface ProjectPlan {
  /**
   * Becomes the key in world.projects. seedProjects names proj_member directly for the special
   * tasks, so renaming that one means changing it there too.
   */
  readonly id: string;
  readonly name: string;
  /**
   * Markdown, with \n\n between paragraphs.
   */
  readonly background: string;
  /**
   * Serves both as the project's channel and as the source channel of its missions. A plan without
   * it gets no link and its missions no card.
   */
  readonly channelId?: string;
  /**
   * Order matters: the first mission is the newest and the only one marked as swarm, and each
   * later one is 5 days older.
   */
  readonly missions: readonly MissionPlan[];
  /**
   * The position of a title decides its status in seedProject. The second one runs and the sixth
   * is queued behind running work, so a list of four, as in proj_star, has no queued task.
   */
  readonly tasks: readonly string[];
}

interface MissionPlan {
  readonly name: string;
  readonly description: string;
  readonly tasks: readonly string[];
  /** "unsummed": the tasks are all done, and the coordinator has yet to sum them up. */
  readonly ended?: 'completed' | 'unsummed';
}

/**
 * The plans share one Random in this order, so inserting or moving one changes the random details
 * of those after it and of the routine tasks.
 */
export const PROJECT_PLANS: readonly ProjectPlan[] = [
  {
    id: 'proj_member',
    name: '会员中心改版',
    channelId: 'ch_product',
    background:
      '## 为什么做\n\n现在的会员中心有 **7 个入口**，用户平均要点 4 次才能找到续费。\n\n## 做到什么程度\n\n- 续费不超过两步\n- 客服关于会员的来电减半\n- 老用户的权益一条都不能少\n\n## 不做什么\n\n不改价格，不加新的会员等级。',
    missions: [
      {
        name: '续费流程两步走',
        description: '把续费从五步压到两步，先灰度 5%。',
        tasks: [
          '梳理现有续费流程的每一步',
          '画出两步续费的原型',
          '确认支付回调的幂等处理',
          '实现续费确认页',
          '接入新的支付组件',
          '补齐续费失败的提示语',
          '灰度 5% 并观察三天',
          '整理灰度数据和结论',
        ],
      },
      {
        name: '权益页重新排版',
        description: '让用户一眼看到自己有什么、什么时候到期。',
        tasks: [
          '统计每项权益的使用率',
          '权益卡片视觉稿',
          '实现权益卡片',
          '到期提醒的触发规则',
          '无障碍检查',
        ],
      },
      {
        name: '到期提醒换通道',
        description: '短信通道延迟太高，把到期提醒换到新的通道。',
        tasks: ['对比两个通道的到达率', '迁移提醒模板', '切换并观察一天'],
        ended: 'unsummed',
      },
      {
        name: '旧入口清理',
        description: '下线四个没人点的入口。',
        tasks: ['导出入口点击数据', '确认可以下线的入口', '加上跳转保护', '下线并通知客服'],
        ended: 'completed',
      },
    ],
    tasks: [
      '写一份给客服的会员问答',
      '会员头像框在深色模式下看不清',
      '核对老用户的赠送时长',
      '准备改版公告',
      '短信模板重新报备',
      '补充埋点说明',
    ],
  },
  {
    id: 'proj_star',
    name: '星图数据平台',
    channelId: 'ch_oncall',
    background:
      '把散在十几张表格里的数据收到一个地方，**每个数字都能点进去看到来源**。\n\n第一期服务产品和运营，第二期开放给客户。',
    missions: [
      {
        name: '日报自动化',
        description: '每天早上八点前把昨天的关键指标发到群里。',
        tasks: [
          '确定日报的十个指标',
          '写取数脚本',
          '异常值自动标注',
          '日报排版',
          '定时发送与失败重试',
          '连续运行七天',
        ],
      },
    ],
    tasks: ['指标字典第一版', '权限模型评审', '慢查询优化', '导出功能支持表格文件'],
  },
  {
    id: 'proj_overseas',
    name: 'Overseas Site 海外官网',
    channelId: 'ch_overseas',
    background:
      'A new website for customers outside China. 先做英文，再做日文。\n\n> Keep it simple: one message per page.',
    missions: [
      {
        name: 'Launch the English site',
        description: 'Home, pricing and contact pages, ready before the trade fair.',
        tasks: [
          'Write the copy for the home page',
          'Translate the pricing table',
          'Set up the contact form',
          'Cookie banner and privacy page',
          'Performance check on slow networks',
        ],
      },
    ],
    tasks: ['日文翻译供应商比价', 'Collect three customer quotes', '备案与域名解析'],
  },
  {
    id: 'proj_readers',
    name: '读书会年末活动',
    channelId: 'ch_readers',
    background: '十二月的最后一个周六，找一个有暖气的地方，交换今年最喜欢的一本书。',
    missions: [],
    tasks: [
      '订场地',
      '统计人数和忌口',
      '买热红酒的材料',
      '做一张小海报',
      '准备交换书的号码牌',
      '拍照和整理相册',
    ],
  },
];

/** Work of a long-running project: enough of it to fill several pages of a lane. */
export const ROUTINE_WORK = {
  verbs: ['核对', '整理', '更新', '复查', '迁移', '补充', '归档', '翻译', '校对', '清理'],
  things: [
    '退款说明',
    '发票常见问题',
    '物流异常话术',
    '会员权益说明',
    '账号找回步骤',
    '企业开户指引',
    '硬件保修条款',
    '海外配送范围',
    '优惠券规则',
    '投诉处理流程',
    '夜班交接模板',
    '语音菜单文案',
    '满意度问卷',
    '新人培训手册',
  ],
};

/**
 * One is drawn for each done task whatever its title, so the wording has to suit any kind of work.
 * They may hold markdown; the "completed" event carries a preview made by previewOf.
 */
export const TASK_SUMMARIES: readonly string[] = [
  '已完成，主要改动有三处，细节写在文档末尾。测试通过，没有发现回归问题。',
  '按约定交付，改动写进了文档。原来的版本 **保留 30 天**，需要时可以退回。',
  '完成。比预计多花了半天，原因是接口返回的时间格式不一致，已统一处理。',
  '全部做完，结果放在共享盘。建议下周再看一次数据，确认趋势稳定。',
];

/**
 * Used for running tasks that neither wait for an answer nor have raised an alert, and drawn
 * without regard to the title.
 */
export const WORK_STEPS: readonly string[] = [
  '正在阅读需求说明',
  '正在对比新旧两版数据',
  '正在修改确认页的布局',
  '正在运行测试',
  '正在整理改动说明',
  '正在检查弱网下的表现',
  '正在补充边界情况',
];
