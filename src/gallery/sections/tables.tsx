/*
 * Renders Markdown tables of different shapes and can replay them as if they were being streamed.
 * A single number, `length`, cuts every sample; a timer raises it until the longest one is
 * complete.
 */
import { useEffect, useState } from 'react';
import { KelvoMarkdownView } from '../../widgets/markdown/kelvo_markdown_view';
import type { GallerySection } from '../section';
import styles from './markdown.module.css';

/** One for each way that a table is laid out. */
const samples = [
  `| 指标 | 2.3 | 2.4 |
|:--|--:|:-:|
| 冷启动 | 1.84 s | 1.21 s |
| 内存 | 286 MB | 241 MB |`,

  `| 接口 | 说明 |
|---|---|
| \`GET /me\` | 返回当前登录成员的资料，包括头像、部门和在线状态 |
| 上传 | 分片上传；失败的分片会自动重试三次，仍失败则提示成员 |`,

  `| 序号 | 文件 | 负责人 | 问题 | 处理 |
|---|---|---|---|---|
| 1 | src/widgets/markdown/table_text.ts | 小林 | 宽度按字符数估算，遇到表情时偏窄 | 改为按显示宽度计算 |
| 2 | server/api/task_calls.ts | 周舟 | 超时后没有取消请求 | 请求随页面一起取消 |
| 3 | docs/release-notes-2.4.md | 陈一 | 链接失效 | 换成新地址 |
| 4 | package-lock.json | 小林 | 与声明不一致 | 重新生成，并在提交前检查 |
| 5 | src/data/session_store.ts | 周舟 | 退出登录后仍保留令牌 | 退出时一并清除，并补上测试 |`,

  `| 模块与它在发布流程中的位置 | 一月 | 二月 | 三月 | 四月 | 五月 | 六月 |
|---|--:|--:|--:|--:|--:|--:|
| 会话列表（含搜索和筛选） | 1,204 | 1,310 | 1,288 | 1,402 | 1,377 | 1,450 |
| 消息 | 8,931 | 9,120 | 9,004 | 9,376 | 9,551 | 9,802 |
| 项目看板与任务卡片的同步 | 412 | 398 | 455 | 470 | 466 | 501 |
${Array.from({ length: 24 }, (_, day) => `| 第 ${day + 1} 周 | ${day * 7} | ${day * 8} | ${day * 9} | 1 | 2 | 3 |`).join('\n')}`,
];

function Demo() {
  // Infinity makes `slice` return the whole text, so the tables start complete and no timer runs
  // until the button sets this to 0.
  const [length, setLength] = useState(Number.POSITIVE_INFINITY);
  // Measured against the longest sample; a shorter one stops streaming on its own earlier, by the
  // comparison with its own length below.
  const streaming = length < Math.max(...samples.map((text) => text.length));
  useEffect(() => {
    if (!streaming) return;
    // The updater form is needed because the effect does not run again at each step, so a captured
    // `length` would stay at its old value. Six characters every 50 ms make 120 a second.
    const timer = setInterval(() => setLength((now) => now + 6), 50);
    return () => clearInterval(timer);
  }, [streaming]);
  return (
    <div className={styles.section}>
      <button type="button" onClick={() => setLength(0)}>
        Write them again
      </button>
      {samples.map((text) => (
        <div key={text} className={styles.bubble}>
          <KelvoMarkdownView
            messageId={text}
            text={text.slice(0, length)}
            streaming={length < text.length}
          />
        </div>
      ))}
    </div>
  );
}

export default { title: 'Tables', Demo } satisfies GallerySection;
