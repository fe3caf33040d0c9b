import type { Random } from '../core/random';

/** Surnames and given names with the pinyin that accounts are made of. */
const SURNAMES =
  '王wang 李li 张zhang 刘liu 陈chen 杨yang 赵zhao 黄huang 吴wu 徐xu 孙sun 胡hu 朱zhu 高gao 何he 郭guo 马ma 罗luo 梁liang 宋song 郑zheng 谢xie 韩han 唐tang 冯feng 于yu 董dong 萧xiao 程cheng 曹cao 袁yuan 邓deng 许xu 傅fu 沈shen 曾zeng 彭peng 吕lv 苏su 卢lu 蒋jiang 蔡cai 贾jia 丁ding 魏wei 薛xue 叶ye 阎yan 余yu 潘pan 杜du 戴dai 夏xia 钟zhong 汪wang 田tian 任ren 姜jiang 范fan 方fang 石shi 姚yao 谭tan 廖liao 邹zou 熊xiong 金jin 陆lu 郝hao 孔kong 白bai 崔cui 康kang 毛mao 邱qiu 秦qin 江jiang 史shi 顾gu 侯hou 邵shao 孟meng 龙long 万wan 段duan 钱qian 汤tang 尹yin 黎li 易yi 常chang 武wu 乔qiao 贺he 赖lai 龚gong 文wen 欧阳ouyang 司徒situ';
const GIVEN_NAMES =
  '子涵zihan 雨桐yutong 浩然haoran 思远siyuan 佳怡jiayi 梓轩zixuan 欣妍xinyan 俊杰junjie 晓彤xiaotong 明哲mingzhe 静姝jingshu 若溪ruoxi 嘉树jiashu 志强zhiqiang 海燕haiyan 建国jianguo 文博wenbo 诗雅shiya 天佑tianyou 一鸣yiming 晨曦chenxi 启航qihang 可欣kexin 书瑶shuyao 逸飞yifei 云舒yunshu 承泽chengze 念慈nianci 安然anran 知行zhixing 亦凡yifan 沐阳muyang 语嫣yuyan 景行jingxing 清扬qingyang 向晚xiangwan 立夏lixia 望舒wangshu 青山qingshan 北辰beichen 南乔nanqiao 小满xiaoman 鹿鸣luming 听澜tinglan 怀瑾huaijin 星野xingye 予安yuan 斯年sinian 长风changfeng 芷若zhiruo 丽丽lili 敏min 磊lei 伟wei 娜na 静jing 强qiang 洋yang 勇yong 艳yan 杰jie 涛tao 超chao 霞xia 平ping 刚gang 桂英guiying 鹏peng 琳lin 颖ying 宇yu 凯kai 悦yue 璐lu 帆fan';

export interface PersonName {
  readonly name: string;
  readonly account: string;
}

const entriesOf = (list: string) =>
  list.split(' ').map((entry) => {
    const [, name = '', pinyin = ''] = /^(\p{Script=Han}+)([a-z]+)$/u.exec(entry) ?? [];
    return { name, pinyin };
  });

/** Names that differ from each other and from those already taken. */
export function* personNames(random: Random, taken: ReadonlySet<string>): Generator<PersonName> {
  const surnames = entriesOf(SURNAMES);
  const givenNames = entriesOf(GIVEN_NAMES);
  const names = new Set(taken);
  const accounts = new Set<string>();
  while (true) {
    const surname = random.pick(surnames);
    const given = random.pick(givenNames);
    const name = surname.name + given.name;
    if (names.has(name)) continue;
    names.add(name);
    const plain = surname.pinyin + given.pinyin;
    const account = accounts.has(plain) ? `${plain}${random.between(10, 99)}` : plain;
    if (accounts.has(account)) continue;
    accounts.add(account);
    yield { name, account };
  }
}
