/*
 * Drives `TaskLiveFlow` with a plain object in place of the watch and checks the rows and the
 * state it gives. `newFlow` starts a flow and returns helpers: `enter` changes the phase and
 * announces it, `work` sends an event, and `lines` reads the rows as short texts. The tests cover
 * a session's course, which rows are fresh, what is told without rows, and a watch that ends
 * midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../../core/notifier';
import type { TaskFlowPhase } from '../../../../data/link/task_flow_watch';
import { WorkSessionEvent, WorkSessionSnapshot } from '../../../../protocol/work_session';
import { TaskLiveFlow } from './task_live_flow';

beforeEach(() => {
  // The replay window is a timer, so the tests move the clock themselves.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function newFlow() {
  const watch = {
    phase: 'querying' as TaskFlowPhase,
    snapshot: undefined as WorkSessionSnapshot | undefined,
    failureCode: undefined as string | undefined,
    watching: false,
    changes: new Emitter(),
    events: new Emitter<WorkSessionEvent>(),
    backgroundRefreshFailures: new Emitter<string | undefined>(),
    start: vi.fn(),
    retry: vi.fn(),
    scheduleListRefresh: vi.fn(),
    dispose: vi.fn(),
  };
  const flow = new TaskLiveFlow(watch);
  flow.start();
  // Sets the phase before emitting, because the flow reads the watch's fields when it hears of a
  // change. Left out, `failureCode` is cleared.
  const enter = (phase: TaskFlowPhase, failureCode?: string) => {
    Object.assign(watch, { phase, failureCode });
    watch.changes.emit();
  };
  const work = (type: string, more = {}) =>
    watch.events.emit(WorkSessionEvent.fromJson({ type, ...more }));
  // A notice gives its text, a tool its status, and any other row just its kind.
  const lines = () =>
    flow.rows.rowKeys.value.map((key) => {
      const row = flow.rows.rowVmOf(key)?.value;
      return row?.kind === 'notice' ? row.text : row?.kind === 'tool' ? row.statusText : row?.kind;
    });
  return { watch, flow, enter, work, lines };
}

test('the rows of a session come and stay until another one begins', () => {
  const { watch, flow, enter, work, lines } = newFlow();
  expect(flow.state.value).toMatchObject({ text: '正在查询执行会话…', spin: true });
  watch.snapshot = WorkSessionSnapshot.fromJson({ turnCount: 2, state: 'executing' });
  enter('subscribing');
  enter('subscribed');
  expect(flow.state.value?.text).toBe('已订阅，实时执行过程将显示在这里');
  // A `turnCount` of 2 in the state 'executing' is expected to show as 3.
  expect(flow.turns.value).toBe(3);

  work('turn_start');
  expect(flow.state.value).toBeUndefined();
  expect(watch.scheduleListRefresh).toHaveBeenCalledOnce();
  work('tool_start', { tool: { name: 'bash' } });
  enter('sessionEnded');
  // The same phase again must not add a second notice.
  enter('sessionEnded');
  const notice = '执行会话已结束；新轮次开始后自动续接';
  expect(lines()).toEqual(['turnHeader', '会话已结束', notice]);
  expect(flow.state.value).toBeUndefined();

  flow.onTaskChanged();
  // The first call came from 'turn_start', the second from the changed task after the session had
  // ended.
  expect(watch.scheduleListRefresh).toHaveBeenCalledTimes(2);
  enter('subscribing');
  expect(lines()).toEqual([]);
  expect(flow.state.value?.text).toBe('正在订阅执行过程…');
});

test('only what happens while the member looks on arrives', () => {
  const { flow, enter, work } = newFlow();
  const fresh = () => flow.rows.rowKeys.value.map((key) => flow.isFresh(key));
  enter('subscribing');
  work('thinking');
  // Exactly the replay time, so the window closes between the two events. The turn header and the
  // first step came within it; only the third row is fresh.
  vi.advanceTimersByTime(500);
  work('thinking');
  expect(fresh()).toEqual([false, false, true]);
  enter('querying');
  // A new subscription clears the rows and opens the window again, so the next step is not fresh.
  enter('subscribing');
  work('thinking');
  expect(fresh()).toEqual([false, false]);
});

// 'toString' is a name that every plain object inherits; as a code it must still give the unknown
// refusal.
test.each<[TaskFlowPhase, string, object]>([
  ['listFailed', 'RELAY_TIMEOUT', { icon: 'clock', tone: 'warn', retry: true }],
  ['listFailed', 'CAPABILITY_UNSUPPORTED', { icon: 'ban', retry: false }],
  ['listFailed', 'toString', { text: '无法观测执行过程：查询没有完成', retry: true }],
  ['notReady', '', { text: '连接未就绪：与服务器的连接还没建立', retry: true }],
  ['sessionEnded', '', { text: '执行会话已结束；新轮次开始后自动续接' }],
  ['watchEnded', 'AGENT_OFFLINE', { text: '观测已终止：Agent 已离线（宿主机器下班了）' }],
])('%s %s is told where there are no rows', (phase, code, told) => {
  const { flow, enter } = newFlow();
  enter(phase, code);
  // The default covers states without `retry`, which would otherwise not match an expected `retry:
  // false`.
  expect({ retry: false, ...flow.state.value }).toMatchObject(told);
  expect(flow.live.value).toBe(false);
});

test('a watch that has ended leaves the outcome open', () => {
  const { watch, enter, work, lines } = newFlow();
  enter('subscribed');
  work('tool_start', { tool: { name: 'bash' } });
  watch.backgroundRefreshFailures.emit('AGENT_DEACTIVATED');
  enter('watchEnded', 'RELAY_TIMEOUT');
  // The tool's row changes in place, and the notices follow in the order they came.
  expect(lines()).toEqual([
    'turnHeader',
    '观测已终止，执行结果未知',
    '后台刷新会话失败：该 Agent 已注销',
    '观测已终止：宿主超时未回执，执行结果未知',
  ]);
});
