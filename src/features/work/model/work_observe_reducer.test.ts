/*
 * Feeds JSON-like events to a reducer and compares its rows, written as lines of text, with what a
 * reader of the list should see. `fold` takes the events in, `linesOf` reads the rows back in the
 * order of `rowKeys`, and `wordsOf` picks the words of a row by its kind. The expected lines thus
 * pin order, card shapes and texts at once. Time is faked, so a running tool's seconds pass on
 * command and a ticker left behind shows in the timer count.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WorkSessionEvent } from '../../../protocol/work_session';
import type { ObserveRowVm } from './observe_rows';
import recordedWork from './recorded_work.json';
import { WorkObserveReducer } from './work_observe_reducer';

// The reducer's ticker is a `setInterval`, so the fake must be in place before a tool starts.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * A reducer that is passed in goes on with its rows; the default is made anew per call, so tests
 * share no state.
 */
function fold(events: readonly object[], reducer = new WorkObserveReducer()): WorkObserveReducer {
  for (const event of events) reducer.append(WorkSessionEvent.fromJson(event));
  return reducer;
}

const rowsOf = (reducer: WorkObserveReducer) =>
  reducer.rowKeys.value.map((key) => reducer.rowVmOf(key)?.value as ObserveRowVm);

/** What a reader of the list sees; the marks at the left draw the cards. */
const linesOf = (reducer: WorkObserveReducer) =>
  rowsOf(reducer).map((row) => {
    const card = { none: ' ', solo: '□', head: '┌', body: '│', tail: '└' }[row.chrome];
    return `${card} ${wordsOf(row)}`;
  });

function wordsOf(row: ObserveRowVm): string {
  switch (row.kind) {
    case 'turnHeader':
      return `${row.numText} ${row.triggerText} [${row.status} ${row.statusText}]`;
    case 'step':
      return [row.typeText, row.whoText, row.detailText.slice(0, 8)].filter(Boolean).join(' ');
    case 'tool':
      // The brackets stay even around an empty `rawName`, hence `deploy ()` for a tool that is
      // labelled by its own name.
      return [row.label, `(${row.rawName})`, row.statusText, row.errorText]
        .filter(Boolean)
        .join(' ');
    case 'artifact':
      return `${row.name} ${row.metaText}`;
    case 'notice':
      return row.text;
  }
}

const start = (name: string) => ({ type: 'tool_start', tool: { name } });
const end = (name: string, more = {}) => ({ type: 'tool_end', tool: { name, ...more } });

test('a recorded session becomes a card a turn', () => {
  expect(linesOf(fold(recordedWork))).toEqual([
    '┌ 轮次 1 林见：帮我做一次巡检 [ok 完成]',
    '│ 思考 先看看以前有没有',
    '│ 记忆读写 (agent_memory) 完成 · 0.1 秒',
    '│ 插话 林见 顺便看看搜索服务',
    '│ 搜索网页 (web_search) 完成 · 0.1 秒',
    '│ 执行命令 (bash) 失败 · 0.5 秒 连接超时：monitor-02 没有在 10 秒内应答',
    '│ 自动重试 换一条线路再试一',
    '│ 执行命令 (bash) 完成 · 0.5 秒',
    '│ 读取文件 (read) 完成 · 0.1 秒',
    '│ 执行命令 (bash) 完成 · 0.1 秒',
    '│ 思考 十个服务里只有搜',
    '│ query_range (mcp_call) 完成 · 0.2 秒',
    '│ 生成图片 (generate_image) 完成 · 0.5 秒',
    '│ 图片 1 延迟分布图.png · 30 KB',
    '│ 写入文件 (write) 完成 · 0.2 秒',
    '│ 巡检报告.csv 264 B',
    '└ 回复 关于「帮我做一次',
    '┌ 轮次 2 林见：顺便看看搜索服务 [ok 完成]',
    '│ 读取文件 (read) 完成 · 0.2 秒',
    '└ 回复 简单说：能做，但',
  ]);
  expect(vi.getTimerCount()).toBe(0);
});

test('a turn that began before the watch gets its number when it ends', () => {
  const reducer = fold([{ type: 'thinking', detail: '看看' }]);
  const missed = '观测接入前开始，触发详情未知';
  expect(linesOf(reducer)[0]).toBe(`┌ 进行中轮次 ${missed} [run 进行中]`);
  // The `turn_start` closes the missed turn, which was counted as 1 when its first event came. Its
  // header shows that number from now on, and the new turn gets 2.
  fold([start('bash'), { type: 'turn_start' }, { type: 'turn_end', detail: '额度用完' }], reducer);
  expect(linesOf(reducer)).toEqual([
    `┌ 轮次 1 ${missed} [ok 完成]`,
    '│ 思考 看看',
    '└ 执行命令 (bash) 未回执（轮次已切换）',
    '□ 轮次 2 （无触发详情） [fail 额度用完]',
  ]);
});

test('an end belongs to the oldest running tool of its name, or else to none', () => {
  // Two `bash` tools run at once. The named end closes the first; its stamp of 4000 lies before
  // the start at 5000 and shows as 0.0 seconds. The end of `read` matches nothing and becomes a
  // step, and the end without a name closes the second `bash`.
  const reducer = fold([
    { ts: 5000, ...start('bash') },
    start('bash'),
    { type: 'tool_call', detail: 'deploy' },
    // Older hosts tell of a tool in words only.
    { type: 'tool_result', detail: 'deploy（失败）' },
    { ts: 4000, ...end('bash') },
    end('read'),
    { type: 'tool_end' },
    { type: 'toString' },
  ]);
  expect(linesOf(reducer).slice(1)).toEqual([
    '│ 执行命令 (bash) 完成 · 0.0 秒',
    '│ 执行命令 (bash) 完成 · 0.0 秒',
    '│ deploy () 失败 · 0.0 秒',
    '│ 工具完成',
    '└ toString',
  ]);
});

test('a running tool counts its seconds, and nothing else renders', () => {
  const reducer = fold([start('read'), end('read'), start('bash')]);
  const [, done, running] = reducer.rowKeys.value.map((key) => reducer.rowVmOf(key));
  const told = vi.fn();
  done?.listen(told);
  reducer.rowKeys.listen(told);
  vi.advanceTimersByTime(12_000);
  expect(running?.value).toMatchObject({ statusText: '正在执行（已 12 秒）' });
  reducer.endWork('已中断', { status: 'stopped', statusText: '已停止' });
  expect(running?.value).toMatchObject({ status: 'stopped', statusText: '已中断' });
  expect(told).not.toHaveBeenCalled();
  expect(vi.getTimerCount()).toBe(0);
});

test('the oldest steps go, with what they made and at last with their turns', () => {
  const chart = { attachment: { id: 'a', name: 'a.png', mime: 'image/png', size: 1_048_576 } };
  const reducer = fold([{ type: 'turn_start' }, start('draw'), end('draw', chart)]);
  reducer.appendNotice('观测已终止');
  expect(linesOf(reducer)).toContain('└ 图片 1 a.png · 1.0 MB');
  // With the `draw` tool these 199 make 200 steps, which is just the limit, so nothing is dropped
  // yet.
  const steps = Array.from({ length: 199 }, (_, i) => ({ type: 'thinking', detail: `想法 ${i}` }));
  fold([{ type: 'turn_start' }, ...steps], reducer);
  expect(linesOf(reducer)).toHaveLength(3 + 1 + 1 + 199);
  // One step too many pushes out `draw`, its picture and the header of turn 1, which has no step
  // left. The notice belongs to no turn and stays.
  fold([start('bash')], reducer);
  expect(linesOf(reducer).slice(0, 3)).toEqual([
    '  观测已终止',
    '┌ 轮次 2 （无触发详情） [run 进行中]',
    '│ 思考 想法 0',
  ]);
  fold([start('bash')], reducer);
  expect(linesOf(reducer).slice(1, 3)).toEqual([
    '┌ 轮次 2 （无触发详情） [run 进行中]',
    '│ 思考 想法 1',
  ]);

  const old = new Set(reducer.rowKeys.value);
  reducer.reset();
  fold([{ type: 'turn_start' }], reducer);
  expect(linesOf(reducer)).toEqual(['□ 轮次 1 （无触发详情） [run 进行中]']);
  // Turn numbers begin again at 1 after a reset, but keys go on counting.
  expect(old.has(reducer.rowKeys.value[0] ?? '')).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});
