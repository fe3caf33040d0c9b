/** An answer with everything that agents write, for the gallery, the tests and the benchmark. */
export const sampleAnswer = `# 发布检查 Release check

已完成对 \`release/2.4\` 分支的检查。**结论：**可以发布，但有**「两处」**需要先处理，详见 [检查记录](https://example.com/checks/2184)。The build takes *about* 4 minutes，比上周快了 ~~12%~~ **18%**。

## 需要处理的问题

1. **登录接口**：令牌过期后返回 \`500\`，应为 \`401\`。
   - 影响：旧版客户端会反复重试
   - Fix: map the error in \`auth_store.ts\`
2. **依赖版本**：锁文件与声明不一致，请运行下面的命令。
3. 文档中的示例地址已失效，新地址是 https://docs.example.com/guide/start，请一并更新。

\`\`\`bash
# 更新锁文件
npm install --package-lock-only
git diff --stat package-lock.json
\`\`\`

修改后的处理函数如下：

\`\`\`ts
export async function refresh(token: string): Promise<Session> {
  const reply = await fetch('/api/session', { headers: { token } });
  if (reply.status === 401) throw new SignedOutError('expired');
  return (await reply.json()) as Session; // 服务端保证格式
}
\`\`\`

### 性能对比

| 指标 | 2.3 | 2.4 | 变化 |
|:-----|----:|----:|:---:|
| 冷启动 | 1.84 s | 1.21 s | **−34%** |
| 打开会话 Open chat | 212 ms | 96 ms | −55% |
| 内存占用峰值 | 286 MB | 241 MB | −16% |

> 数据来自同一台设备的十次测量，取中位数。
> Outliers were *not* removed.

---

后续安排：

- [x] 合并修复分支
- [x] 重新构建安装包
- [ ] 在 **3 台**真机上回归测试
- [ ] 通知测试群，联系人 release@example.com

如果没有其他问题，今天 18:00 开始灰度发布。有任何异常，可以随时让我**回滚**。
`;
