/*
 * These tests drive the commands to an agent, the watching of its sessions and the flow of a task
 * without a server. A fake link records each frame that a sender gives it, and the test answers by
 * handing a result with the same request id back to that sender. The flow sits on top of the
 * observer, so its tests answer through the observer as well. Time is faked, so each wait has to
 * be advanced by hand.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Emitter } from '../../core/notifier';
import {
  ClientSessionEventEnvelope,
  ClientSessionResultEnvelope,
} from '../../protocol/server_envelopes';
import type { SendFrame } from './kelvo_ws_client';
import { feedbackText, SessionGovernor } from './session_governor';
import { TaskFlowWatch } from './task_flow_watch';
import { WorkObserver } from './work_observer';

beforeEach(() => {
  // Waits of 400 ms or 20 s pass at once, and the timer count shows whether something was left
  // running.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

interface SentCmd {
  action: string;
  requestId: string;
}

/** Takes the frames of a sender, and answers them as the server would. */
function linkFor(sender: { sendFrame: SendFrame }) {
  const sent: SentCmd[] = [];
  // The sender reads `up` at each frame, so a test can cut the link and restore it midway. A frame
  // that is refused is not recorded.
  const link = { sent, up: true };
  sender.sendFrame = (frame) => {
    if (link.up) sent.push(frame as SentCmd);
    return link.up;
  };
  return link;
}

const result = (requestId: string | undefined, answer: object) =>
  ClientSessionResultEnvelope.fromJson({ requestId, ...answer });

describe('commands to an agent', () => {
  // A known code wins over the error text, as 'RELAY_TIMEOUT' does over 'x'. Otherwise the error
  // is told, then the code if the error is empty, and fixed words if there is neither.
  test.each([
    [{ ok: true }, '会话已重建'],
    [{ ok: false, code: 'RELAY_TIMEOUT', error: 'x' }, '重建失败：宿主超时未回执，结果未知'],
    [{ ok: false, error: '内存不足' }, '重建失败：内存不足'],
    [{ ok: false, code: 'ODD', error: '' }, '重建失败：ODD'],
    [{ ok: false }, '重建失败：未知错误'],
  ])('%o is told as %s', async (answer, text) => {
    const governor = new SessionGovernor((channelId) => `scope of ${channelId}`);
    const { sent } = linkFor(governor);
    const outcome = governor.reset('a1', 'c1');
    // Advancing by nothing lets waiting promises run, so that the frame is out before it is looked
    // at.
    await vi.advanceTimersByTimeAsync(0);
    expect(sent).toMatchObject([{ action: 'reset', scope: 'memory', projectKey: 'scope of c1' }]);
    // An answer to another request must not end this one; if it did, each row would read as a
    // failure without a reason.
    governor.applyResult(result('another', { ok: false }));
    governor.applyResult(result(sent[0]?.requestId, answer));
    expect(feedbackText('reset', await outcome)).toBe(text);
    expect(vi.getTimerCount()).toBe(0);
  });

  test('end without an answer, a connection or a sign-in', async () => {
    const governor = new SessionGovernor(() => undefined);
    // No link has been set yet, so the command ends at once instead of waiting for an answer.
    expect(await governor.stop('a1', 'c1')).toEqual({ kind: 'notSent' });
    linkFor(governor);
    const unanswered = governor.stop('a1', 'c1');
    await vi.advanceTimersByTimeAsync(20_000);
    expect(feedbackText('stop', await unanswered)).toBe('停止指令未收到回执，结果未知');
    const signedOut = governor.stop('a1', 'c1');
    // The command has to be on its way first: the logout is to end a wait that has begun.
    await vi.advanceTimersByTimeAsync(0);
    governor.clearOnLogout();
    expect(await signedOut).toEqual({ kind: 'notSent' });
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('watching a session', () => {
  test('the server is told to stop when the last watcher leaves', () => {
    const observer = new WorkObserver();
    expect(observer.watch('a1', 'c1')).toBeUndefined();
    const { sent } = linkFor(observer);
    const ids = [observer.watch('a1', 'c1'), observer.watch('a1', 'c1')] as string[];
    // One watcher is left, so no frame follows: the list of actions still holds just the two
    // watches.
    expect(observer.unwatch('a1', 'c1', ids[0] as string)).toBe(true);
    expect(sent.map(({ action }) => action)).toEqual(['watch', 'watch']);
    observer.unwatch('a1', 'c1', ids[1] as string);
    expect(sent.at(-1)).toMatchObject({ action: 'unwatch', agentId: 'a1', channelId: 'c1' });
  });

  test('a refused watch leaves nothing open on the server', () => {
    const observer = new WorkObserver();
    const { sent } = linkFor(observer);
    const first = observer.watch('a1', 'c1');
    observer.applyResult(result(first, { ok: false }));
    // The only watch was refused, so there is nothing to end and no 'unwatch' goes out.
    expect(sent).toHaveLength(1);

    const older = observer.watch('a1', 'c1');
    const newer = observer.watch('a1', 'c1') as string;
    // The older watch is still unanswered and counts as a watcher, so the server is not told yet.
    // When it is refused, nobody is left, and the newer watch that was sent has to be ended.
    observer.unwatch('a1', 'c1', newer);
    observer.applyResult(result(older, { ok: false }));
    expect(sent.at(-1)).toMatchObject({ action: 'unwatch' });
  });

  test('whoever asked hears that no link took the question', async () => {
    const observer = new WorkObserver();
    const onResult = vi.fn();
    observer.attach({ onResult, onEvent: () => {} });
    // This link answers only later, when `sendCmd` has already returned its id. The refusal
    // therefore comes as a failed result under that id.
    observer.sendFrame = () => Promise.resolve(false);
    const requestId = observer.sendCmd('list', 'a1');
    await vi.advanceTimersByTimeAsync(0);
    expect(onResult).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ requestId, ok: false }),
    );
  });

  test('watchers hear once that they must watch anew', () => {
    const observer = new WorkObserver();
    const reconnected = vi.fn();
    observer.reconnected.listen(reconnected);
    observer.handleIdentified();
    // Identifying again without a change of the connection in between is no reconnect and stays
    // silent.
    observer.handleIdentified();
    expect(reconnected).toHaveBeenCalledOnce();
    observer.handleConnectionState('connecting');
    observer.handleConnectionState('connected');
    observer.handleIdentified();
    expect(reconnected).toHaveBeenCalledTimes(2);
  });
});

describe('the flow of a task', () => {
  function taskFlow() {
    const observer = new WorkObserver();
    const link = linkFor(observer);
    const changes = new Emitter();
    let agentState = 'idle';
    const flow = new TaskFlowWatch({
      agentId: 'a1',
      projectId: 'p1',
      taskId: 't1',
      observer,
      presence: { changes, agentStatusOf: () => ({ state: agentState }) },
    });
    // `answer` replies to the last frame sent, so a test has to answer a command before it causes
    // the next one.
    return {
      observer,
      link,
      flow,
      /** Answers the last command that was sent. */
      answer: (json: object) => observer.applyResult(result(link.sent.at(-1)?.requestId, json)),
      setAgentState(state: string) {
        // Set before the listeners are called, so that they find the new state when they ask.
        agentState = state;
        changes.emit();
      },
    };
  }
  // The session of the task is the one whose channel is made of the project and task ids; 'c9'
  // stands before it to show that the first is not simply taken.
  const working = { ok: true, sessions: [{ channelId: 'c9' }, { channelId: 'project:p1:t1' }] };

  test('finds the session, follows it, and finds it again after a reconnect', () => {
    const { observer, link, flow, answer } = taskFlow();
    const seen: string[] = [];
    flow.events.listen(({ type }) => seen.push(type));
    flow.start();
    // Each answer moves the flow on by one step: the list leads to a watch, and the accepted watch
    // to 'subscribed'.
    answer(working);
    expect(flow.phase).toBe('subscribing');
    answer({ ok: true });
    expect(flow.phase).toBe('subscribed');
    const event = (requestId: string | undefined, type: string) =>
      observer.applyEvent(ClientSessionEventEnvelope.fromJson({ requestId, event: { type } }));
    event(link.sent.at(-1)?.requestId, 'tool_start');
    // Neither an event under another request id nor one without an id may reach the flow.
    event('of another watch', 'error');
    event(undefined, 'error');
    expect(seen).toEqual(['tool_start']);

    observer.handleConnectionState('disconnected');
    observer.handleIdentified();
    expect(flow.phase).toBe('querying');
    answer(working);
    expect(link.sent.at(-1)?.action).toBe('watch');
    flow.dispose();
    expect(link.sent.at(-1)?.action).toBe('unwatch');
  });

  test('lists again once, a while after the agent began or ended its work', () => {
    const { link, flow, answer, setAgentState } = taskFlow();
    flow.start();
    answer({ ok: true });
    expect(flow.phase).toBe('noSession');
    // From 'idle' to 'standby' no work began or ended, so the count stays at the one list from the
    // start.
    setAgentState('standby');
    vi.advanceTimersByTime(400);
    expect(link.sent).toHaveLength(1);
    // Three changes in a row share one wait: 400 ms later there is one more list, not three.
    for (const state of ['executing', 'idle', 'executing']) setAgentState(state);
    vi.advanceTimersByTime(400);
    expect(link.sent).toHaveLength(2);
    answer(working);
    answer({ ok: true });

    setAgentState('idle');
    vi.advanceTimersByTime(400);
    const failures = vi.fn();
    flow.backgroundRefreshFailures.listen(failures);
    // The flow was already subscribed, so a refused refresh is reported beside it and leaves the
    // phase as it was.
    answer({ ok: false, code: 'AGENT_OFFLINE' });
    expect(failures).toHaveBeenCalledWith('AGENT_OFFLINE');
    expect(flow.phase).toBe('subscribed');

    flow.retry();
    // The session is gone from the list, so the flow ends its own watch on the server as well.
    answer({ ok: true, sessions: [] });
    expect([flow.phase, link.sent.at(-1)?.action]).toEqual(['sessionEnded', 'unwatch']);
    // Leaves a refresh waiting, which `dispose` has to cancel for the timer count to reach 0.
    setAgentState('executing');
    flow.dispose();
    expect(vi.getTimerCount()).toBe(0);
  });

  test('says when nothing could be asked, and when the answer was a refusal', () => {
    const { link, flow, answer } = taskFlow();
    // With the link down the list is never sent, which is told apart from a list that was sent and
    // refused.
    link.up = false;
    flow.start();
    expect(flow.phase).toBe('notReady');
    link.up = true;
    flow.retry();
    answer({ ok: false, code: 'AGENT_OFFLINE' });
    expect([flow.phase, flow.failureCode]).toEqual(['listFailed', 'AGENT_OFFLINE']);
    flow.dispose();
  });
});
