/*
 * Puts together long markdown messages from an opening, two to five sections and an ending, then
 * fills their slots. The parts are drawn first and filled afterwards in reading order, so the same
 * Random state gives the same report.
 */
import type { Random } from '../../core/random';
import { SlotFiller } from './slots';

/** Paragraphs that long messages are put together from: an opening, some sections, an ending. */
const OPENINGS: readonly string[] = [
  '## {功能}复盘\n\n花了两天把前因后果理了一遍，写得有点长，赶时间的同学看**加粗**的部分就够了。',
  '## 本周小结\n\n这周一共推进了 {数}件事，完成的放前面，卡住的放后面，需要大家帮忙的单独列在最后。',
  '## {客户}拜访记录\n\n上午和对方的三位同事聊了两个小时，整体态度很积极，也提了几个我们之前没想到的问题。',
  '## 关于{模块}的改造建议\n\n现在的问题不是“能不能用”，而是每次改动都提心吊胆。下面是我的方案，欢迎拍砖。',
];
/**
 * Each section must stand alone, because any of the eight may be left out and the order is drawn
 * too. Headings are one level below those of the openings.
 */
const SECTIONS: readonly string[] = [
  '### 发生了什么\n\n周二晚上 9 点 12 分，{模块}的响应时间开始变长，三分钟后告警响起。值班同学第一时间切到了备用线路，**受影响的用户大约 {数}00 人**，没有数据丢失。',
  '### 为什么会这样\n\n直接原因是一条没有加索引的查询。更深一层的原因是，我们上线前的压测只测了读，没有测写。这不是哪一个人的疏忽，而是流程里少了这一步。',
  '### 用户怎么说\n\n> “我其实不着急，但你总得告诉我还要等多久。”\n\n类似的话出现了 {数}次。大家对慢的容忍度比我们想象的高，对**沉默**的容忍度比我们想象的低。',
  '### 数据\n\n| 指标 | 上周 | 本周 | 变化 |\n|---|---:|---:|---:|\n| 完成率 | 71.4% | 78.9% | +7.5 |\n| 平均用时 | 48 秒 | 36 秒 | −12 |\n| 投诉 | {数} | 6 | 明显下降 |',
  '### 已经做的\n\n- [x] 给慢查询加上索引，耗时降到原来的十分之一\n- [x] 把{功能}的提示语改成人话\n- [x] 补上了 {数}条自动化用例\n- [ ] 写一份给新同学看的说明',
  '### 接下来\n\n1. {时间}前完成{功能}的第二轮测试\n2. 和{客户}确认验收标准，**必须落到文字**\n3. 把{文档}更新到最新，旧版移到归档目录',
  '### 风险\n\n最大的风险是人手。{人名}下周开始休假，{模块}只剩一个人熟悉。我建议这两天先结对过一遍，哪怕{功能2}晚一点。',
  '### 一点感想\n\n做{功能}这半年，我最大的体会是：**少做一个选项，比多写一页说明有用**。用户不是不聪明，是没有时间。',
];
const ENDINGS: readonly string[] = [
  '以上。有不同意见直接在下面回复，我会在{时间}统一整理。',
  '感谢这周帮忙的每一位，尤其是{人名}，连续两天陪我们到很晚 🙏',
  '附件里有完整的数据和录音文字稿，需要权限的找我开。',
  '如果只记住一句话：先把提示说清楚，再去追求更快。',
];

/** A long message in markdown; no two are alike. */
export function longReport(random: Random): string {
  // Shared by all the parts, so a slot keeps its value through the report: if {数} is 12, "{数}00"
  // reads 1200 and a bare {数} elsewhere reads 12.
  const filler = new SlotFiller(random);
  const sections = random.sample(SECTIONS, random.between(2, 5));
  return [random.pick(OPENINGS), ...sections, random.pick(ENDINGS)]
    .map((part) => filler.fill(part))
    .join('\n\n');
}
