import { expect, test } from 'vitest';
import { AgentPresenceStatus } from '../../protocol/presence';
import { ofAgent } from './profile_presence';

test.each([
  [undefined, 'idle', '离线'],
  [{ state: 'offline' }, 'idle', '离线'],
  [{ state: 'disabled' }, 'disabled', '已停用'],
  [{ state: 'online' }, 'on', '在岗'],
  [{ state: 'executing' }, 'busy', '工作中 · 处理任务中'],
  [{ state: 'executing', detail: '写周报' }, 'busy', '工作中 · 写周报'],
  [
    { state: 'online', backgroundTotals: [{ kind: 'image', count: 2 }] },
    'busy',
    '工作中 · 正在生成 2 张图片',
  ],
])('an agent whose state is %o', (status, kind, text) => {
  expect(ofAgent(status && AgentPresenceStatus.fromJson(status))).toMatchObject({ kind, text });
});
