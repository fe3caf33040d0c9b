/*
 * Checks the helpers that turn message texts, ids and times into what lists show. The tables pair
 * an input with its exact result, and many of the texts are cut off in the middle of a mark, as
 * previews are. Time tests pass their own `now`, so the results do not depend on the day they run.
 */
import { expect, test } from 'vitest';
import * as ChatListTime from './chat_list_time';
import { djb2 } from './djb2';
import { stripMarkdown, withoutMarks } from './strip_markdown';

test.each([
  ['# 标题\n**重点** 见 [文档](https://a.b/c)', '标题 重点 见 文档'],
  ['**没有结尾 `a` __b__', '没有结尾 a b'],
  ['先看 **正在写的', '先看 正在写的'],
  ['**重点** 见`a` 和 `b', '重点 见a 和 b'],
  ['见 [文档](https://a.b/', '见 文档'],
  ['见 [1](还没写完', '见 [1](还没写完'],
  ['f(**kwargs)', 'f(**kwargs)'],
  ['[x] 和 [y](z) 与 [[w](v) [', '[x] 和 y 与 [w ['],
  ['一\n\n\n## 二', '一 二'],
  ['…落到文字** 3. 把**重点**放前面', '…落到文字 3. 把重点放前面'],
  ['今天：\n\n- [ ] **先**做 a\n- [x] 再做 b[ ]', '今天： 先做 a 再做 b[ ]'],
  ['…落到文字** 3. 把 ## 二', '…落到文字 3. 把 二'],
  ['…*重点** 和 **别的*…', '…重点 和 别的…'],
  ['…文档](https://a.b/c) 与 [说明](https://a.…', '…文档 与 说明'],
  ['| 模块 | 状态 |\n|:---|---:|\n| 登录 | 待定 - 下周 |', '模块 状态 登录 待定 - 下周'],
  ['…-|---| | 登录 | 完成 | | 支…', '… 登录 完成 支…'],
  ['进度：  | 模块 | 负责人 | 状态 | 截…', '进度： 模块 负责人 状态 截…'],
  ['进度：  | 模块 | 负…', '进度： 模块 负…'],
  ['…移到归档目录 ###…', '…移到归档目录…'],
  ['cat a | grep b || exit', 'cat a | grep b || exit'],
  ['cat a | sort | uniq | wc…', 'cat a | sort | uniq | wc…'],
  ['cat a \\   | sort \\   | uniq \\   | wc…', 'cat a \\   | sort \\   | uniq \\   | wc…'],
])('%j in one plain line', (text, plain) => expect(stripMarkdown(text)).toBe(plain));

test('a text without its marks keeps its lines', () => {
  const text = '### 发生了什么\n\n**响应**变慢\n\n- [x] 加上索引';
  expect(withoutMarks(text)).toBe('发生了什么\n\n响应变慢\n\n加上索引');
});

test('a long text of nothing but brackets is no burden', () => {
  // Its own time: other work on the machine does not count.
  const start = process.cpuUsage();
  // Neither text holds a whole link, so both must come back unchanged.
  for (const text of ['['.repeat(80_000), '[]('.repeat(26_000)]) {
    expect(stripMarkdown(text)).toBe(text);
  }
  // `cpuUsage` counts in microseconds, so this allows 200 milliseconds.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(200);
});

// For 'a' the hash is 5381 * 33 + 97 = 177670. The emoji counts as two UTF-16 units, so it takes
// two rounds.
test.each([
  ['', 5381],
  ['a', 177670],
  ['abc', 193485963],
  ['agent_1', 641069508],
  ['\u{1F600}', 7743522],
])('the hash of %j', (text, hash) => expect(djb2(text)).toBe(hash));

// A Wednesday.
const now = new Date(2025, 0, 15, 0, 10);
// At ten past midnight, 23:30 is only 40 minutes ago and yet yesterday. The Sunday is three days
// back, but a Wednesday reaches back only two to its Monday, so it gets a date.
test.each([
  [new Date(2025, 0, 15, 9, 5), '09:05'],
  [new Date(2025, 0, 16, 8, 0), '08:00'],
  [new Date(2025, 0, 14, 23, 30), '昨天'],
  [new Date(2025, 0, 13, 1, 0), '周一'],
  [new Date(2025, 0, 12, 23, 59), '1月12日'],
  [new Date(2024, 11, 31, 12, 0), '2024年12月31日'],
])('%s in a list', (at, text) => {
  expect(ChatListTime.listTimestamp(at.getTime(), now)).toBe(text);
});

test('a Monday of last year is still in this week', () => {
  const newYear = new Date(2025, 0, 1, 12, 0);
  expect(ChatListTime.listTimestamp(new Date(2024, 11, 30).getTime(), newYear)).toBe('周一');
});
