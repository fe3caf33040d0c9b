/*
 * Replaces slots such as {功能} in written texts with random words, and remembers them so that one
 * conversation stays consistent. fill looks a slot up among those already said and asks valueOf
 * only for new ones. The memory lives as long as the filler, so callers make a new one for each
 * conversation or report.
 */
import type { Random } from '../../core/random';

/** What can stand in for `{…}`; a digit behind the name asks for another one of the same kind. */
const SLOTS: Readonly<Record<string, readonly string[]>> = {
  功能: '搜索联想 批量导出 语音转文字 消息置顶 自动摘要 日程同步 深色模式 一键分享 表单模板 访客登记 数据看板 订单追踪 夜间免打扰 多人协作 发票识别 智能排班 会议纪要 权限申请 离线阅读 积分兑换'.split(
    ' ',
  ),
  模块: '支付网关 用户中心 消息推送 图片服务 搜索索引 订单系统 登录服务 账单结算 报表引擎 文件存储 风控规则 短信通道 配置中心 任务调度'.split(
    ' ',
  ),
  文档: '《需求说明》 《交付清单》 《复盘记录》 《接口约定》 《上线手册》 《用户访谈纪要》 《隐私说明》 《采购方案》 《季度计划》 《故障报告》'.split(
    ' ',
  ),
  时间: '今天下午三点|明天上午十点|周三下午两点|周四中午|周五下班前|下周一早上|明天下午四点半|后天上午|周二晚上七点|下周三'.split(
    '|',
  ),
  会议室: '三楼“海棠” 五楼“松果” 二楼大会议室 四楼靠窗那间 线上会议 一楼“竹里” 六楼“云杉”'.split(
    ' ',
  ),
  客户: '远山集团 青禾超市 明德学校 海拓物流 安和医院 南风酒店 启明书店 百川银行 小象出行 绿野农场'.split(
    ' ',
  ),
  人名: '沈一帆 顾明远 何苗 唐果 陆川 许诺 江心 乔安 马腾 白露 文若 丁当'.split(' '),
  短句: '今天，也值得慢慢来|把时间还给生活|让每一次等待都有回应|好东西，不用多说|从这里，轻松一点'.split(
    '|',
  ),
  菜: '酸菜鱼 小笼包 番茄牛腩 麻辣香锅 砂锅粥 红烧肉 凉皮 羊肉泡馍 咖喱鸡 烤冷面 桂林米粉 葱油拌面 糖醋排骨 日式拉面'.split(
    ' ',
  ),
  城市: '苏州 扬州 绍兴 黄山 青岛 泉州 大理 景德镇 舟山 洛阳'.split(' '),
  剧名: '长夜将明 雾中列车 隔壁的灯 第七封信 山的那边 潮汐 旧时光照相馆 北方来客'.split(' '),
};

/** Fills the slots of one conversation; what was said once keeps its name. */
export class SlotFiller {
  /**
   * Keyed by the whole slot with its digit, so {功能} and {功能2} are remembered apart although both
   * draw from the same list.
   */
  private readonly said = new Map<string, string>();

  constructor(private readonly random: Random) {}

  fill(text: string): string {
    return text.replace(/\{(\p{Script=Han}+)(\d?)\}/gu, (slot, kind: string) => {
      const known = this.said.get(slot);
      if (known) return known;
      const value = this.valueOf(kind);
      this.said.set(slot, value);
      return value;
    });
  }

  private valueOf(kind: string): string {
    // Numbers and percentages are drawn from a range, so two such slots may come out equal, unlike
    // the words below.
    if (kind === '数') return String(this.random.between(3, 48));
    if (kind === '百分') return `${this.random.between(3, 68)}.${this.random.between(1, 9)}%`;
    const choices = SLOTS[kind];
    // A misspelt slot name in a text stops the seeding here instead of appearing in a message.
    if (!choices) throw new Error(`No words for {${kind}}`);
    // Leaves out words already used: once {功能} has taken one of its twenty, {功能2} chooses among
    // the other nineteen. A text must not ask for more different slots of a kind than its list has
    // words.
    const unsaid = choices.filter((choice) => ![...this.said.values()].includes(choice));
    return this.random.pick(unsaid);
  }
}
