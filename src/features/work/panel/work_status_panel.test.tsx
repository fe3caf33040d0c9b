/*
 * Runs the panel with a real observer and controller and measures its scroll place, its renders
 * and its folding. The helper plays the server: it notes the request id of each frame sent, then
 * answers and sends events under that id. The tests wait for painted frames before they measure.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { WorkObserver } from '../../../data/link/work_observer';
import {
  ClientSessionEventEnvelope,
  ClientSessionResultEnvelope,
} from '../../../protocol/server_envelopes';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { WorkStatusController } from '../model/work_status_controller';
import { WorkStatusPanel } from './work_status_panel';

// One test fakes the timers; left so, they would stall the waits of the tests after it.
afterEach(() => void vi.useRealTimers());

/** The panel of an agent that has done `steps` steps. */
async function showWork(steps: number) {
  const observer = new WorkObserver();
  let requestId = '';
  // Only the latest id is kept, so what is told after a reconnect belongs to the new request.
  observer.sendFrame = (frame) => {
    requestId = (frame as { requestId: string }).requestId;
    return true;
  };
  const work = new WorkStatusController({
    agentId: 'a',
    agentName: '阿启',
    dmChannelId: 'c',
    observer,
    presence: { changes: new Emitter(), agentStatusOf: () => ({ state: 'executing' }) },
    sessions: { scopeOf: () => undefined, projectNameOf: () => undefined },
  });
  const answer = (sessions?: object[]) =>
    observer.applyResult(ClientSessionResultEnvelope.fromJson({ requestId, ok: true, sessions }));
  const tell = (detail: string, type = 'thinking') =>
    observer.applyEvent(
      ClientSessionEventEnvelope.fromJson({ requestId, event: { type, detail } }),
    );
  // The order matters: the first answer lists a session whose channel matches `dmChannelId`, the
  // second carries no sessions and answers the request that follows. Each reads the id at the time
  // of its call.
  const watch = () => {
    answer([{ channelId: 'c', state: 'executing' }]);
    answer();
  };
  observer.handleIdentified();
  work.open();
  watch();
  for (let i = 0; i < steps; i++) tell(`想法 ${i}`);
  const { screen } = await showOverlayApp(<WorkStatusPanel work={work} contentTop={44} />);
  await painted();
  // The attribute is there only while the list keeps its offset, so finding it also proves that
  // the list starts at its end.
  const list = screen.container.querySelector<HTMLElement>('[data-keeps-offset]');
  if (!list) throw new Error('the list does not stand at its end');
  const reconnect = () => {
    observer.handleConnectionState('disconnected');
    observer.handleIdentified();
    watch();
  };
  return { screen, list, tell, reconnect };
}

const painted = async () => {
  // One frame may pass before a change renders, and another before the scroller reacts to the new
  // size.
  for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
};
const topOf = (text: { element(): Element }) =>
  Math.round(text.element().getBoundingClientRect().top);
/** Until the list knows its new place, and no finger is taken to be on it any more. */
async function scrollTo(list: HTMLElement, top: number): Promise<void> {
  // Listens before it scrolls, so the event cannot be missed. A `top` equal to the present offset
  // fires none, and this would wait for ever.
  const heard = new Promise((resolve) => list.addEventListener('scroll', resolve, { once: true }));
  list.scrollTop = top;
  await heard;
  // Outlasts the 150 ms during which a scroll counts as a moving finger.
  await new Promise((resolve) => setTimeout(resolve, 200));
}

test('follows the newest step near its end, and elsewhere keeps what is read in its place', async () => {
  const { screen, list, tell } = await showWork(199);
  // 59 is just within the follow range of 60; the 900 used later is far outside it.
  await scrollTo(list, -59);
  tell('最新的想法');
  await painted();
  expect(list.scrollTop).toBe(0);
  await expect.element(screen.getByText('最新的想法')).toBeInViewport();

  await scrollTo(list, -900);
  const read = screen.getByText('想法 185', { exact: true });
  const before = topOf(read);
  // Each takes the place of the oldest one.
  for (let i = 0; i < 30; i++) {
    tell(`后来的想法 ${i}`);
    if (i % 10 === 0) await painted();
  }
  await painted();
  // Of 199 + 1 + 30 = 230 steps an early one must be gone: the place held while rows left above,
  // not just while they came below.
  expect(screen.getByText('想法 20', { exact: true }).query()).toBeNull();
  expect(topOf(read)).toBe(before);
});

test('rows that begin anew leave the reader as far from the end', async () => {
  const { list, tell, reconnect } = await showWork(100);
  await scrollTo(list, -300);
  // The rows come in time, however long this machine takes to show them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  reconnect();
  // A single row first leaves the list too short for an offset of 300, which can return only as
  // the next 60 come in.
  tell('新的想法');
  await painted();
  for (let i = 0; i < 60; i++) tell(`新的想法 ${i}`);
  await painted();
  expect(list.scrollTop).toBe(-300);
});

test('a burst of events renders once a frame', async () => {
  const { list, tell } = await showWork(1);
  let renders = 0;
  const observer = new MutationObserver(() => renders++);
  observer.observe(list, { childList: true, subtree: true });
  for (let i = 0; i < 50; i++) {
    tell(`想法 ${i}`);
    // Lets microtasks run, the mutation callbacks among them, but no frame, so a render for each
    // event would be counted.
    await Promise.resolve();
  }
  expect(renders).toBe(0);
  await painted();
  expect(renders).toBeGreaterThan(0);
  // `painted` spans three frames, so at one render a frame three is the most to expect.
  expect(renders).toBeLessThan(4);
  observer.disconnect();
});

test('a long text is folded to four lines, and unfolds below the tap', async () => {
  const { screen, tell } = await showWork(100);
  tell('一\n二\n三\n四');
  await painted();
  expect(screen.getByRole('button', { name: '展开' }).query()).toBeNull();
  tell(`开头${'\n又一行'.repeat(100)}`);
  const unfold = screen.getByRole('button', { name: '展开' });
  await expect.element(unfold).toBeInViewport();
  const text = screen.getByText('开头');
  // Taken before the tap: if the list grew upwards, the unfolded lines would push this text off
  // its place.
  const before = topOf(text);
  await unfold.click();
  await expect.element(screen.getByText('收起')).toBeInTheDocument();
  await painted();
  expect(topOf(text)).toBe(before);
});
