/*
 * Drives a `WorkStatusController` through a real `WorkObserver` whose outgoing frames are caught
 * in a list. `watchWork` builds the panel and hands back the levers: `answer` replies to the
 * latest command, `tell` sends an event under a watch, `appear` changes the agent's presence and
 * `endStop` settles a stop. Tests play the host's side step by step, then look at the commands
 * sent, the notifiers and the row texts. Because replies go to the last frame sent, the order of
 * the calls matters. Timers are faked, so a delayed list refresh goes out only when a test
 * advances the time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import type { SessionCmdOutcome } from '../../../data/link/session_governor';
import { WorkObserver } from '../../../data/link/work_observer';
import {
  ClientSessionEventEnvelope,
  ClientSessionResultEnvelope,
} from '../../../protocol/server_envelopes';
import { WorkStatusController } from './work_status_controller';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

interface SentCmd {
  action: string;
  requestId: string;
}

/** An agent at work in the chat `c`, and the panel that watches it there. */
function watchWork({
  scope,
  governed = true,
  observer = new WorkObserver(),
}: {
  scope?: string;
  governed?: boolean;
  observer?: WorkObserver;
} = {}) {
  const sent: SentCmd[] = [];
  // Handed to the controller as a copy on every reading. It compares the former status with the
  // new one, and a shared object changed in place would show no difference.
  const agent = { state: 'executing', detail: '正在搜索' };
  const link = { up: true };
  const changes = new Emitter();
  // Returning false stands for a link that is down; the frame is then not recorded either.
  observer.sendFrame = (frame) => {
    if (link.up) sent.push(frame as SentCmd);
    return link.up;
  };
  // Replaced at each `stop` by the resolver of the new promise, so the returned `endStop` looks it
  // up when called.
  let endStop = (_: SessionCmdOutcome) => {};
  const stop = () => new Promise<SessionCmdOutcome>((resolve) => (endStop = resolve));
  const work = new WorkStatusController({
    agentId: 'a',
    agentName: '阿启',
    dmChannelId: 'c',
    observer,
    presence: { changes, agentStatusOf: () => ({ ...agent }) },
    sessions: { scopeOf: () => scope, projectNameOf: () => '会员中心改版' },
    governor: governed ? { stop } : undefined,
  });
  // Replies to the newest recorded command. After `actions()` has emptied the list there is no id,
  // and the controller ignores such a result.
  const answer = (result: object) =>
    observer.applyResult(
      ClientSessionResultEnvelope.fromJson({ requestId: sent.at(-1)?.requestId, ...result }),
    );
  const session = { channelId: 'c', state: 'executing', turnCount: 3, projectId: scope };
  return {
    work,
    sent,
    link,
    observer,
    answer,
    session,
    // Empties the record, so the next call tells just what was sent since.
    actions: () => sent.splice(0).map(({ action }) => action),
    /** Lists the session and lets it be watched. */
    begin: () => {
      work.open();
      // The first entry is in the same chat but of another project, so choosing by channel alone
      // would pick the wrong session.
      answer({ ok: true, sessions: [{ channelId: 'c', projectId: 'other' }, session] });
      answer({ ok: true });
      return sent.at(-1)?.requestId;
    },
    tell: (requestId: string | undefined, type: string, more = {}) =>
      observer.applyEvent(
        ClientSessionEventEnvelope.fromJson({
          requestId,
          event: { type, projectId: scope, ...more },
        }),
      ),
    appear: (next: Partial<typeof agent>) => {
      Object.assign(agent, next);
      changes.emit();
    },
    endStop: (outcome: SessionCmdOutcome) => endStop(outcome),
  };
}

/**
 * Headers and tools give their status, steps their type and notices their text, which is enough to
 * tell how the work ended.
 */
const textsOf = ({ rows }: WorkStatusController) =>
  rows.rowKeys.value.map((key) => {
    const row = rows.rowVmOf(key)?.value;
    if (row?.kind === 'turnHeader' || row?.kind === 'tool') return row.statusText;
    return row?.kind === 'step' ? row.typeText : row?.kind === 'notice' && row.text;
  });

test('watches the session of this chat and project, and lets go of it', () => {
  const { work, begin, tell, actions, answer, appear } = watchWork({ scope: 'p' });
  const watch = begin();
  expect(actions()).toEqual(['list', 'watch']);
  expect(work.info.value).toMatchObject({ label: '执行中', projectName: '会员中心改版' });
  // The session's `turnCount` is 3, yet the line shows 4 while it is executing.
  expect(work.info.value?.metaText).toContain('4 轮 · 最后活跃 ');
  expect(work.body.value).toMatchObject({ text: '已订阅，实时执行过程将显示在这里…' });

  // One event has a foreign request id, the next the right id but another project. Neither may
  // open the stream.
  tell('older', 'thinking');
  tell(watch, 'thinking', { projectId: 'q' });
  expect(work.body.value.mode).toBe('hint');
  tell(watch, 'turn_start');
  tell(watch, 'turn_end');
  expect(textsOf(work)).toEqual(['完成']);
  // Both the start and the end of the turn ask for a refresh, but the second restarts the delay of
  // 400 ms, so a single `list` goes out.
  vi.advanceTimersByTime(400);
  expect(actions()).toEqual(['list']);
  // The state stays `executing`; a new detail alone is reason to read the list again.
  appear({ detail: '正在写回复' });
  vi.advanceTimersByTime(400);
  expect(actions()).toEqual(['list']);

  work.dispose();
  // A second call must not send another `unwatch`, and the late answer after it must do no harm.
  work.dispose();
  answer({ ok: true });
  expect(actions()).toEqual(['unwatch']);
  expect(vi.getTimerCount()).toBe(0);
});

test('what an agent has done shows when it has finished, also to a panel that opens then', () => {
  const { work, begin, tell, appear, answer, actions, observer, session } = watchWork();
  const watch = begin();
  tell(watch, 'turn_start');
  tell(watch, 'tool_start', { tool: { name: 'bash' } });
  actions();
  appear({ state: 'online' });
  vi.advanceTimersByTime(400);
  answer({ ok: true, sessions: [] });
  // The empty list ends the watch, while the rows stay and are closed with an unknown result.
  expect(actions()).toEqual(['list', 'unwatch']);
  expect([work.stopState.value, ...textsOf(work)]).toEqual(['hidden', '结果未知', '会话已结束']);
  work.dispose();

  // Shares the observer, which kept the events under the same agent, chat and project. The new
  // panel replays them, though it has watched nothing itself.
  const gone = watchWork({ observer });
  gone.work.open();
  gone.answer({ ok: true, sessions: [] });
  expect(textsOf(gone.work)).toEqual(['结果未知', '会话已结束']);
  gone.work.dispose();

  const resting = watchWork({ observer });
  resting.work.open();
  // A session at rest is still listed, so it is watched, and the kept events show once the watch
  // is confirmed.
  resting.answer({ ok: true, sessions: [{ ...session, state: 'standby' }] });
  resting.answer({ ok: true });
  expect(textsOf(resting.work)).toEqual(['结果未知', '会话已结束']);
  // Replayed rows are of the past, so the first live event replaces them.
  resting.tell(resting.sent.at(-1)?.requestId, 'turn_start');
  expect(textsOf(resting.work)).toEqual(['进行中']);
});

test('an agent that was never seen at work has an idle panel', () => {
  const { work, answer } = watchWork();
  work.open();
  answer({ ok: true, sessions: [] });
  expect(work.body.value.mode).toBe('idle');
});

test('after a lost connection the old rows stay until the new watch tells something', () => {
  const { work, begin, tell, observer, answer, session, sent } = watchWork();
  // Comes before `open`, when the controller does not listen yet. The call after the loss is the
  // one that makes it ask for the list again.
  observer.handleIdentified();
  const watch = begin();
  tell(watch, 'thinking');
  observer.handleConnectionState('disconnected');
  observer.handleIdentified();
  expect([work.stale.value, work.stopState.value]).toEqual([true, 'hidden']);
  answer({ ok: true, sessions: [session] });
  answer({ ok: true });
  // The confirmed watch ends the stale mark but keeps the rows; the session is still executing, so
  // their turn stays open.
  expect([work.stale.value, textsOf(work)]).toEqual([false, ['进行中', '思考']]);
  // The old watch id no longer counts, so this event neither adds a row nor starts a new
  // generation.
  tell(watch, 'error');
  expect(work.generation.value).toBe(0);
  // The first event of the new watch clears the old rows. No `turn_start` was seen, so a header is
  // put in front of it.
  tell(sent.at(-1)?.requestId, 'steer');
  expect([work.generation.value, textsOf(work)]).toEqual([1, ['进行中', '插话']]);

  observer.handleConnectionState('disconnected');
  observer.handleIdentified();
  answer({ ok: true, sessions: [session] });
  // Here the event overtakes the answer to the watch. The rows begin anew at once, and the answer
  // that follows must not wipe them.
  tell(sent.at(-1)?.requestId, 'thinking');
  answer({ ok: true });
  tell(sent.at(-1)?.requestId, 'steer');
  expect([work.stale.value, textsOf(work)]).toEqual([false, ['进行中', '思考', '插话']]);

  // A refusal under the id of a watch already confirmed ends it: the open turn becomes unknown,
  // and the reason is added below.
  answer({ ok: false, code: 'AGENT_OFFLINE', error: 'x' });
  expect(textsOf(work)).toEqual([
    '结果未知',
    '思考',
    '插话',
    '观测已终止：Agent 已离线（宿主机器下班了）',
  ]);
});

test('work that ended while the connection was lost does not seem to go on', () => {
  const { work, begin, tell, observer, answer, session, sent } = watchWork();
  observer.handleIdentified();
  tell(begin(), 'tool_start', { tool: { name: 'bash' } });
  observer.handleConnectionState('disconnected');
  observer.handleIdentified();
  answer({ ok: true, sessions: [{ ...session, state: 'standby' }] });
  answer({ ok: true });
  expect([work.info.value?.label, ...textsOf(work)]).toEqual(['在岗', '结果未知', '会话已结束']);
  // The tool's ticker was the one timer running, and closing the rows has to stop it.
  expect(vi.getTimerCount()).toBe(0);
  tell(sent.at(-1)?.requestId, 'turn_start');
  expect(textsOf(work)).toEqual(['进行中']);
});

test('what was done can be read after the session has gone with the connection', () => {
  const { work, begin, tell, observer, answer } = watchWork();
  observer.handleIdentified();
  tell(begin(), 'thinking');
  observer.handleConnectionState('disconnected');
  observer.handleIdentified();
  answer({ ok: true, sessions: [] });
  // There is no session to watch again, so the stale mark goes and the rows are closed instead of
  // giving way to the idle panel.
  expect([work.stale.value, textsOf(work)]).toEqual([false, ['结果未知', '思考']]);
});

test.each([
  ['AGENT_OFFLINE', '后台刷新会话列表失败：Agent 已离线（宿主机器下班了）'],
  ['NOT_SENT', undefined],
])('a refresh that fails with %s adds %s to what is watched', (code, notice) => {
  const { work, begin, tell, answer } = watchWork();
  tell(begin(), 'turn_start');
  // Lets the refresh that `turn_start` scheduled go out, so that the answer below belongs to a
  // list and not to the watch.
  vi.runOnlyPendingTimers();
  answer({ ok: false, code });
  expect(textsOf(work).slice(1)).toEqual(notice ? [notice] : []);
});

test('stopping marks what was running; the control comes back with the next turn', async () => {
  const { work, begin, tell, endStop, actions } = watchWork();
  const watch = begin();
  tell(watch, 'tool_start', { tool: { name: 'bash' } });
  expect(work.stopState.value).toBe('ready');
  const failing = work.stop();
  expect(work.stopState.value).toBe('pending');
  // While one stop is pending another resolves at once and does not reach the governor; otherwise
  // `endStop` would settle the wrong promise.
  expect(await work.stop()).toBeUndefined();
  endStop({ kind: 'refused', code: 'AGENT_DEACTIVATED', error: 'x' });
  expect(await failing).toBe('停止没有完成：该 Agent 已注销');
  expect(work.stopState.value).toBe('ready');

  actions();
  const stopping = work.stop();
  endStop({ kind: 'done' });
  expect(await stopping).toBeUndefined();
  const notice = '已发送停止：执行中轮次中断，该频道排队投递清空';
  expect(textsOf(work)).toEqual(['已停止', '已中断', notice]);
  // Set without waiting for the list that is requested at the same time.
  expect(work.info.value).toMatchObject({ executing: false, label: '在岗' });
  expect(actions()).toEqual(['list']);
  expect(work.stopState.value).toBe('hidden');
  // The end of the stopped turn does not bring the control back; only the start of another one
  // does here, as the presence stays `executing`.
  tell(watch, 'turn_end', { detail: '已停止' });
  expect(work.stopState.value).toBe('hidden');
  tell(watch, 'turn_start');
  expect(work.stopState.value).toBe('ready');
});

test('says why there is nothing to see, and tries again', () => {
  const { work, link, answer, appear, session } = watchWork({ governed: false });
  // With the link down no request id comes back, so the panel offers a retry instead of waiting
  // for an answer.
  link.up = false;
  work.open();
  expect(work.body.value).toMatchObject({ text: '连接未就绪，请稍后重试', withRetry: true });
  link.up = true;
  work.retry();
  expect(work.body.value).toMatchObject({ loading: true });
  answer({ ok: false, code: 'CAPABILITY_UNSUPPORTED' });
  expect(work.body.value).toMatchObject({ text: '该 Agent 的宿主不支持工作会话观测' });
  work.retry();
  answer({ ok: true, sessions: [session] });
  answer({ ok: true });
  // The session is watched and executing, but without a governor there is no stop to offer.
  expect(work.stopState.value).toBe('hidden');
  appear({ state: 'offline' });
  expect(work.offline.value).toBe(true);
});

test.each([
  ['goes on', 'executing', ['结果未知']],
  ['has ended', 'online', ['结果未知', '宿主回来了，当前没有进行中的工作']],
])('when the host returns, the panel asks again: the work %s', (_, state, shown) => {
  const { work, begin, tell, appear, answer, session, actions } = watchWork();
  tell(begin(), 'turn_start');
  appear({ state: 'offline' });
  // Going offline closes the turn at once, without waiting for word from the host.
  expect(textsOf(work)).toEqual(['结果未知']);
  actions();
  appear({ state });
  answer({ ok: true, sessions: [{ ...session, state }] });
  // The old watch is given up before the new one although its id was still set. The delayed
  // refresh adds no second `list`, as time stands still here.
  expect(actions()).toEqual(['list', 'unwatch', 'watch']);
  expect(textsOf(work)).toEqual(shown);
});
