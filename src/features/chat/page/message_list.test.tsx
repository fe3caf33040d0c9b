import { beforeEach, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { message, messages } from '../../../data/testing/message_stand_ins';
import { playOut, standAt, stopTime } from '../../../motion/test_time';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ChatPageContext } from '../chat_page_seam';
import { TestChat } from '../testing/test_chat';
import { ListScroll } from './list_scroll';
import { MessageList } from './message_list';

beforeEach(stopTime);

beforeEach(() => {
  // The stand-ins for the server wait with it, which browsers do not have.
  vi.stubGlobal('setImmediate', (run: () => void) => setTimeout(run));
});

/**
 * Browsers send scroll events before they run the callbacks of a frame. After `scroll.offset = …`
 * and one such wait, `ListScroll` has therefore handled the scrolling.
 */
const frame = () => new Promise(requestAnimationFrame);

async function showChat(history = messages(1, 40)) {
  const world = new TestChat();
  const chat = await world.openWith(history);
  // With no start offset, 0 lies within the follow range of 40, so a chat outside window mode
  // begins by following its end.
  const scroll = new ListScroll(chat);
  const container = new ProviderContainer([override(DataProviders.authBootstrap, undefined)]);
  const page = {
    channelId: 'c',
    hint: vi.fn(),
    toastBottom: () => undefined,
    locate: vi.fn(async () => {}),
    sendToBottom: vi.fn(),
    replyTarget: new ValueNotifier(undefined),
    setReplyTarget: vi.fn(),
    editText: vi.fn(),
    openProfile: vi.fn(),
  };
  const { screen } = await showOverlayApp(
    <ContainerContext value={container}>
      <ChatPageContext value={page}>
        <MessageList chat={chat} scroll={scroll} wanted={undefined} hidden={false} />
      </ChatPageContext>
    </ContainerContext>,
  );
  const list = (await screen.getByTestId('chat-list').findElement()) as HTMLElement;
  // Whole pixels, so that fractions in the layout do not upset exact comparisons. A row that is
  // not built gives NaN, which lets a test poll until it is there.
  const topOf = (key: string) =>
    Math.round(
      list.querySelector(`[data-key="${key}"]`)?.getBoundingClientRect().top ?? Number.NaN,
    );
  await frame();
  return { world, chat, scroll, list, topOf };
}

/**
 * `touches` holds the fingers still down, so lifting the last one means an empty list. The event
 * bubbles because a test may send it from a row while the list listens further up.
 */
const touchOf = (target: EventTarget, fingers: number) =>
  new TouchEvent(fingers > 0 ? 'touchstart' : 'touchend', {
    bubbles: true,
    touches: Array.from({ length: fingers }, (_, identifier) => new Touch({ identifier, target })),
  });

/**
 * Markdown shows nothing for link definitions: long as text, such an answer is still low on
 * screen.
 */
const sources = '[1]: https://example.com/report\n'.repeat(60);

test.each([
  ['files', { msgType: 'file' }],
  ['cards', { msgType: 'missionCard' }],
  ['answers with unseen sources', { senderType: 'agent', text: `好\n\n${sources}` }],
])('low rows, such as %s, fill the screen before the list is moved', async (_, draft) => {
  const { list } = await showChat(messages(1, 200).map((one) => ({ ...one, ...draft })));
  const rows = () => [...list.querySelectorAll('[data-key]')];
  const top = () => Math.min(...rows().map((row) => row.getBoundingClientRect().top));
  // The topmost built row must begin above the upper edge of the list. Without rows, `Math.min`
  // gives Infinity, so an empty list cannot pass.
  await expect.poll(top).toBeLessThan(list.getBoundingClientRect().top);
  expect(rows().length).toBeLessThan(200);
});

test('at its end the list follows; under a finger only agents at work, not what others write', async () => {
  const { world, scroll, list, topOf } = await showChat();
  world.arrive(message('n1', 100));
  await frame();
  playOut();
  // The offset is the negated `scrollTop`, so at the end it may be -0, which `toBe` and `toEqual`
  // tell apart from 0. Hence `toBeCloseTo` here and `Math.abs` further down.
  expect(scroll.offset).toBeCloseTo(0);
  expect(scroll.following).toBe(true);

  list.dispatchEvent(touchOf(list, 1));
  world.agentDoes('agent_a', { state: 'executing', anyBusy: true, busyChannelIds: ['c'] });
  await frame();
  expect([Math.abs(scroll.offset), scroll.following]).toEqual([0, true]);

  // Under the finger, the first message ends the following and counts 1, the second makes it 2.
  // `settle` then puts the held row back where it was before the rows changed.
  const before = topOf('msg-n1');
  world.arrive(message('n2', 101));
  world.arrive(message('n3', 102));
  await frame();
  expect([topOf('msg-n1'), scroll.unreadBelow.value]).toEqual([before, 2]);
  list.dispatchEvent(touchOf(list, 0));

  // Far from the end, the member's own message still leads back to it and clears the count, even
  // if the list still counts as held just after the touch.
  scroll.offset = 2000;
  await frame();
  world.arrive(message('mine', 103, { senderId: 'me' }));
  await expect.poll(() => Math.abs(scroll.offset)).toBe(0);
  expect(scroll.unreadBelow.value).toBe(0);
});

test('who had scrolled up is told what came while another page covered the chat', async () => {
  const { world, chat, scroll } = await showChat();
  scroll.offset = 1000;
  await expect.poll(() => scroll.following).toBe(false);
  world.arrive(message('n0', 99));
  chat.setForeground(false);
  world.arrive(message('n1', 100));
  world.arrive(message('mine', 101, { senderId: 'me' }));
  await frame();
  world.arrive(message('n2', 102));
  chat.setForeground(true);
  await frame();
  // n0 counts as it comes, n1 and n2 on the return: 1 + 2 = 3. The member's own message is not
  // counted, nor does it take the list to the end, which would have set the count to 0.
  expect(scroll.unreadBelow.value).toBe(3);
});

test('what arrives rises into sight, and what stands below it does not move', async () => {
  const { world, list, topOf } = await showChat();
  const backgroundWork = [{ channelId: 'c', kind: 'bash', count: 1, startedAt: Date.now() }];
  world.agentDoes('agent_a', { state: 'online', backgroundWork });
  await frame();
  // Ends the movement of the new work row, so that the places measured next are final ones.
  standAt(list, 1000);
  const tops = () => [topOf('msg-m40'), topOf('bgw-agent_a')];
  const [message40 = 0, work = 0] = tops();
  expect(work).toBeGreaterThan(message40);

  world.arrive(message('n1', 100));
  await frame();
  // If the new message is 60 pixels high, the list starts 60 lower and slides to 0, while the work
  // row starts at -60 within it. The two cancel out, and at the start everything stands where it
  // was.
  standAt(list, 0);
  expect(tops()).toEqual([message40, work]);
  // Halfway, the work row keeps its place only if both movements share one duration and curve.
  standAt(list, 100);
  const [onItsWay = 0] = tops();
  expect(tops()).toEqual([onItsWay, work]);
  standAt(list, 1000);
  const [arrived = 0] = tops();
  expect(tops()).toEqual([arrived, work]);
  expect(arrived).toBeLessThan(onItsWay);
  expect(onItsWay).toBeLessThan(message40);
});

test('a touch stops the list on its way, as it is on screen', async () => {
  const { world, scroll, list, topOf } = await showChat();
  // The text has to be tall: the way still to go becomes the offset, and only from 40 on does the
  // list stop following. With 150 left, it stops and counts one unread message; with 30 left, it
  // would go on following.
  world.arrive(message('n1', 100, { text: '说来话长\n'.repeat(8) }));
  await frame();
  standAt(list, 10);
  const top = topOf('msg-m40');
  list.firstElementChild?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(topOf('msg-m40')).toBe(top);
  expect([scroll.following, scroll.unreadBelow.value]).toEqual([false, 1]);
});

test('around a message far back, newer ones come in below without moving the list', async () => {
  const { world, chat, scroll, topOf } = await showChat();
  world.messages.history.enterWindow('c', messages(1000, 1030));
  await expect
    .poll(() => world.server.asked.map(({ call }) => call))
    .toContain('fetchMessagesAfter');
  // At offset 0 the browser has no place of its own to hold. What keeps the row still below is the
  // anchor that `ListScroll` takes before the rows change.
  expect([chat.history.isWindowMode, Math.abs(scroll.offset)]).toEqual([true, 0]);
  const before = topOf('msg-m1030');
  const newer = world.server.asked.find(({ call }) => call === 'fetchMessagesAfter');
  await newer?.answer(messages(1031, 1060));
  await frame();
  expect(topOf('msg-m1030')).toBe(before);
  // The 30 newer messages went in below, and the offset grew by their height.
  expect(scroll.offset).toBeGreaterThan(1000);
});

test('a row that goes from under the finger does not keep the list held', async () => {
  const { world, scroll, list } = await showChat();
  world.agentDoes('agent_a', { state: 'executing', anyBusy: true, busyChannelIds: ['c'] });
  await frame();
  const thinking = list.querySelector('[data-key="think-agent_a"]') as HTMLElement;
  thinking.dispatchEvent(touchOf(thinking, 1));
  world.agentDoes('agent_a', { state: 'online' });
  await frame();
  expect(thinking.isConnected).toBe(false);
  // The end of a touch goes to the element where it began. That row has left the document, so this
  // event does not bubble up to the list.
  thinking.dispatchEvent(touchOf(thinking, 0));
  // Polled, because the list counts as held for another 150 ms after the last touch.
  await expect.poll(() => scroll.held).toBe(false);
});

test('a finger that rests beside the list does not hold it', async () => {
  const { scroll, list } = await showChat();
  const beside = new Touch({ identifier: 0, target: document.body });
  const on = new Touch({ identifier: 1, target: list });
  list.dispatchEvent(new TouchEvent('touchstart', { touches: [beside, on] }));
  expect(scroll.held).toBe(true);
  // A finger is still down, but its target is outside the list. The number of touches alone cannot
  // tell whether the list is held.
  list.dispatchEvent(new TouchEvent('touchend', { touches: [beside] }));
  await expect.poll(() => scroll.held).toBe(false);
});

test('an answer that grows does not lead back from a message that was looked up', async () => {
  const { world, scroll, list } = await showChat();
  // Counts as the first move of the list; the poll then waits until the row far up is built.
  list.dispatchEvent(new Event('scroll'));
  await expect.poll(() => scroll.rowOf('msg-m10')).toBeDefined();
  world.arrive(message('answer', 100, { senderId: 'agent_a', status: 'streaming' }));
  await frame();
  scroll.showRow(scroll.rowOf('msg-m10') as HTMLElement);
  const { offset } = scroll;
  world.write('answer', 1, '先看');
  // Only a microtask, not a frame: the browser has not yet reported the scrolling. The list stays
  // put because `showRow` calls the scroll handler itself; otherwise it would still be following,
  // and the growing answer would set the offset to 0.
  await Promise.resolve();
  expect([offset > 100, scroll.offset]).toEqual([true, offset]);
});

test('an answer comes and its agent rests at once: the list slides on from where it is', async () => {
  const { world, list, topOf } = await showChat();
  world.agentDoes('agent_a', { state: 'executing', anyBusy: true, busyChannelIds: ['c'] });
  await frame();
  standAt(list, 1000);
  const before = topOf('msg-m40');
  world.arrive(message('n1', 100, { senderId: 'agent_a', text: '说来话长\n'.repeat(8) }));
  await Promise.resolve();
  await expect.poll(() => topOf('msg-n1')).not.toBeNaN();
  // Holds the first slide at its start, so the agent's row goes while the list is still fully
  // displaced. The second slide has to begin from that displaced place, which leaves message 40
  // where it was before both changes.
  standAt(list, 0);
  world.agentDoes('agent_a', { state: 'online' });
  await expect.poll(() => list.querySelector('[data-key^="think-"]')).toBeNull();
  standAt(list, 0);
  expect(topOf('msg-m40')).toBe(before);
});

test('agents that begin at once come into sight one after another', async () => {
  const { world, list } = await showChat();
  for (const id of ['agent_a', 'agent_b', 'agent_c']) {
    world.agentDoes(id, { state: 'executing', anyBusy: true, busyChannelIds: ['c'] });
  }
  await frame();
  const delays = [...list.querySelectorAll('[data-key^="think-"] > *')].map((row) => {
    // A row may also carry slides made with `animate`; only the fade is a CSS transition.
    const fade = row.getAnimations().find((one) => one instanceof CSSTransition);
    return fade?.effect?.getTiming().delay;
  });
  // All three rows come in one change, so they get the indexes 0, 1 and 2, each 40 ms after the
  // one before.
  expect(delays).toEqual([0, 40, 80]);
});

test('of a long answer, what is near the screen is built, and what is read stays in its place', async () => {
  const paragraphs = Array.from(
    { length: 150 },
    (_, n) => `第${n}段。${'说来话长。'.repeat(n % 30)}`,
  );
  const answer = { senderType: 'agent', text: paragraphs.join('\n\n') };
  const { scroll, list, topOf } = await showChat([...messages(1, 40), message('long', 50, answer)]);
  const builtOnes = () => [...list.querySelectorAll('[data-key="msg-long"] p')];
  expect(builtOnes().at(-1)?.textContent).toMatch(/^第149段/);
  expect(builtOnes().length).toBeLessThan(75);

  const { top } = list.getBoundingClientRect();
  // Also where the gap between two is at the edge of the list.
  const firstSeen = () => builtOnes().find((one) => one.getBoundingClientRect().bottom > top + 8);
  while (topOf('msg-long') < top - 400) {
    scroll.offset += 400;
    await expect.poll(() => firstSeen()?.getBoundingClientRect().top).toBeLessThan(top + 17);
    const read = firstSeen() as Element;
    const before = read.getBoundingClientRect().top;
    // Two frames leave time for paragraphs built above to get their real heights, which must not
    // push away what is being read.
    await frame();
    await frame();
    expect(Math.abs(read.getBoundingClientRect().top - before)).toBeLessThan(1);
  }
  await expect.poll(() => builtOnes().length).toBe(150);
});

test('a long answer fills the screen, also where it takes less room than its text lets expect', async () => {
  // Hundreds of characters of address show as two, so a height judged by the length of the text
  // comes out far too large.
  const link = `[出处](https://example.com/${'long-address/'.repeat(30)})`;
  const answer = { senderType: 'agent', text: `${link}\n\n`.repeat(200) };
  const { list } = await showChat([...messages(1, 40), message('long', 50, answer)]);
  const lines = () => [...list.querySelectorAll('[data-key="msg-long"] p')];
  const { top } = list.getBoundingClientRect();
  await expect.poll(() => lines()[0]?.getBoundingClientRect().top).toBeLessThan(top + 17);
  // The rest comes once the list is moved.
  expect(lines().length).toBeLessThan(100);
  // A touch is enough as a first move; the list need not scroll for the rest to be built.
  list.dispatchEvent(touchOf(list, 1));
  await expect.poll(() => lines()[0]?.getBoundingClientRect().top).toBeLessThan(top - 600);
});

test('a long answer that is looked up shows its beginning', async () => {
  const answer = { senderType: 'agent', text: `先说结论。\n\n${'说来话长。\n\n'.repeat(400)}` };
  const { scroll, list, topOf } = await showChat([
    ...messages(1, 40),
    message('long', 50, answer),
    ...messages(60, 62),
  ]);
  const paragraphs = () => list.querySelectorAll('[data-key="msg-long"] p');
  await expect.poll(() => paragraphs().length).toBeGreaterThan(0);
  // The answer is higher than the list, so `showRow` aligns its beginning, not its middle.
  scroll.showRow(scroll.rowOf('msg-long') as HTMLElement);
  const top = topOf('msg-long');
  await expect.poll(() => paragraphs()[0]?.textContent).toBe('先说结论。');
  expect(topOf('msg-long')).toBe(top);
  expect(paragraphs().length).toBeLessThan(300);

  // Marked with a mouse, it can be copied whole.
  const mouse = { pointerType: 'mouse', bubbles: true };
  paragraphs()[0]?.dispatchEvent(new PointerEvent('pointerdown', mouse));
  // The opening paragraph and the 400 repeated ones.
  await expect.poll(() => paragraphs().length).toBe(401);
  expect(topOf('msg-long')).toBe(top);
});
