/** What an agent asks when it cannot decide something by itself; the first option is what it would choose. */
export interface TaskAsk {
  /**
   * Holds the whole question by itself, since a reader may get no `options` along with it.
   */
  readonly text: string;
  /**
   * Absent for some entries of `ASKS`, such as the one about the signature of text messages, and
   * in the last fallback of `questionAbout`, so whoever shows a question must cope with text
   * alone.
   */
  readonly options?: readonly string[];
}

/**
 * The key is the exact task title, compared character by character. A task that is renamed, even
 * by a space, silently loses its own question and gets one of `COMMON`, so titles here and in the
 * tasks have to change together.
 */
const ASKS: Readonly<Record<string, TaskAsk>> = {
  确认支付回调的幂等处理: {
    text: '重复的支付回调，是直接丢掉，还是记下来供财务核对？',
    options: ['记下来，不再处理', '直接丢掉'],
  },
  实现续费确认页: {
    text: '续费失败以后，是自动重试，还是先让用户确认？',
    options: ['让用户确认', '自动重试一次'],
  },
  接入新的支付组件: {
    text: '新组件默认勾选「下次自动续费」，要保留这个勾选吗？',
    options: ['默认不勾选', '保留勾选'],
  },
  补齐续费失败的提示语: {
    text: '银行卡过期的提示，要不要直接带上换卡的入口？',
    options: ['带上入口', '只说明原因'],
  },
  '灰度 5% 并观察三天': {
    text: '灰度先放给新用户，还是按比例随机？',
    options: ['按比例随机', '先放给新用户'],
  },
  核对续费页的价格: {
    text: '活动价有没有截止日期？页面上写了，后台没有设。',
    options: ['按页面上的日期设', '去掉页面上的日期'],
  },
  补上续费协议的更新日期: {
    text: '协议改过两处用词，要不要让老用户重新同意一遍？',
    options: ['不用，只更新日期', '重新同意一遍'],
  },
  整理海外会员的续费规则: {
    text: '海外会员按当地时间到期，还是按北京时间？',
    options: ['按当地时间', '按北京时间'],
  },
  写续费活动的短信: { text: '短信的签名用「启屿」还是「启屿会员」？报备以后三个月内不能改。' },
  权益卡片视觉稿: {
    text: '视觉稿里的蓝色和品牌色差了一点，以哪个为准？',
    options: ['品牌色', '视觉稿'],
  },
  实现权益卡片: {
    text: '已经过期的权益，是隐藏，还是置灰放在最后？',
    options: ['置灰放在最后', '直接隐藏'],
  },
  到期提醒的触发规则: {
    text: '到期提醒提前几天发比较合适？',
    options: ['提前 7 天', '提前 3 天', '当天'],
  },
  写一份给客服的会员问答: { text: '涉及退款的三条，法务还没有回复，要先空着吗？' },
  会员头像框在深色模式下看不清: {
    text: '深色模式下换一套头像框，还是给现在的加一圈描边？',
    options: ['加一圈描边', '换一套'],
  },
  核对老用户的赠送时长: {
    text: '老用户里有 214 人同时有两种会员，按哪一个计算到期时间？',
    options: ['按较晚的', '两个相加'],
  },
  短信模板重新报备: { text: '有两条模板去年之后没人用过，还要一起报备吗？' },
  回归测试会员中心: {
    text: '旧机型上有一处错位，影响不到 1% 的用户，要等修好再往下测吗？',
    options: ['先往下测，记成单独的问题', '等修好再测'],
  },
  高频问题重新分类: {
    text: '「退款」和「退货」的问题有一半重叠，分成两类还是合成一类？',
    options: ['分成两类', '合成一类'],
  },
  写取数脚本: {
    text: '历史数据里有两天缺数，是补零还是留空？',
    options: ['留空并注明', '补零'],
  },
  异常值自动标注: {
    text: '波动超过多少算异常？',
    options: ['超过 20%', '超过 30%', '看近四周的范围'],
  },
  日报排版: { text: '日报最上面放一句结论，还是先放三个指标？', options: ['一句结论', '三个指标'] },
  指标字典第一版: {
    text: '「活跃用户」市场和产品各有一个口径，以哪个为准？',
    options: ['产品的口径', '市场的口径', '两个都写'],
  },
  慢查询优化: {
    text: '最慢的查询来自一张没人看的旧报表，可以停掉吗？',
    options: ['停掉并通知各组', '先保留'],
  },
  'Translate the pricing table': {
    text: 'Prices in dollars only, or in euros as well?',
    options: ['Dollars only', 'Both'],
  },
  'Set up the contact form': {
    text: 'Who gets the messages from the contact form?',
    options: ['Emma', 'The whole growth team'],
  },
  订场地: {
    text: '有暖气的场地只剩下午两点到五点，订吗？',
    options: ['订下来', '换到周日晚上'],
  },
  买热红酒的材料: { text: '有两位不喝酒，多准备一份热苹果汁？', options: ['好', '不用，喝茶就行'] },
};

/** For work that has no question of its own. */
const COMMON: readonly ((title: string) => TaskAsk)[] = [
  (title) => ({
    text: `「${title}」里有一处和旧文档对不上，以哪个为准？`,
    options: ['以现在的做法为准', '以旧文档为准'],
  }),
  (title) => ({
    text: `「${title}」还差一份资料，先做别的部分，还是等资料齐了一起做？`,
    options: ['先做别的部分', '等资料齐了'],
  }),
  (title) => ({
    text: `「${title}」做完以后，先给你看，还是直接发到群里？`,
    options: ['先给你看', '直接发到群里'],
  }),
];

/** The same for the same task, whenever it is asked. */
export function questionAbout(title: string): TaskAsk {
  // Spreading counts code points, so an emoji outside the basic plane counts once where
  // `title.length` would say 2. A title of 7 characters gives 7 % 3 = 1, the question about
  // missing material; an empty one gives 0. Adding to `COMMON` changes the divisor and so the
  // question many titles get.
  const common = COMMON[[...title].length % COMMON.length];
  // A question of its own wins, and the common one is built only without it. The remainder is
  // always a valid index while `COMMON` has entries; were it empty, the index would be NaN and the
  // bare title would be asked.
  return ASKS[title] ?? common?.(title) ?? { text: title };
}
