/*
 * Renders a real stack in the browser and checks what its user meets: where focus goes, what takes
 * touches and keys, what a screen reader finds, and where pages stand as they move. `beforeEach`
 * replaces the module variables `browser` and `stack`, and the components below read `stack` when
 * used, so a button in `Home` and a test that calls `stack.open` work on the same one. The usual
 * course is to render, open a route, poll the driver value or the layer's phase until it has come
 * far enough, and then measure. Long durations hold a motion open for measuring, and
 * `driver.finish()` ends it.
 */
import { type ReactNode, useRef, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { MotionReduceScope, useMotionMute } from '../motion_scope';
import { BackHistory } from './back_history';
import { useFadingPane } from './fading_panes';
import { FakeHistory } from './fake_history';
import * as MotionRoutes from './motion_routes';
import { type PageEntry, PageStack } from './page_stack';
import { PageStackView } from './page_stack_view';

let browser: FakeHistory;
let stack: PageStack;

beforeEach(() => {
  browser = new FakeHistory();
  stack = new PageStack(new BackHistory(browser));
});

/**
 * The draft lives in component state, so it outlasts a covering page only if `Home` stays mounted.
 * The words still and lively make the value of `useMotionMute` visible to a test.
 */
function Home() {
  const [draft, setDraft] = useState('');
  return (
    <>
      <h1>首页</h1>
      <input aria-label="草稿" value={draft} onChange={(event) => setDraft(event.target.value)} />
      <p>{useMotionMute() ? 'still' : 'lively'}</p>
      <button type="button" onClick={() => void stack.push(chat())}>
        打开
      </button>
    </>
  );
}

/**
 * Makes a new route at each call. Tests that need a slower motion spread it and replace `enter` or
 * `exit`, keeping the rest of its motion.
 */
const chat = () =>
  MotionRoutes.push<string>((page) => (
    <>
      <h1>设计组</h1>
      <button type="button" onClick={() => page.pop('closed')}>
        返回
      </button>
    </>
  ));

/**
 * The fixed box of 390 by 600 gives the tests known distances to count with.
 */
const show = (reduce = false) =>
  render(
    <MotionReduceScope reduce={reduce}>
      <div style={{ width: 390, height: 600 }}>
        <PageStackView stack={stack} root={<Home />} />
      </div>
    </MotionReduceScope>,
  );

test('a covered page is out of reach, and comes back as it was, with its focus', async () => {
  const screen = await show();
  await screen.getByLabelText('草稿').fill('你好');
  const opener = screen.getByRole('button', { name: '打开' });
  await opener.click();
  const page = screen.getByRole('region', { name: '设计组' });
  await expect.element(page).toHaveFocus();
  await expect.element(screen.getByText('still')).not.toBeVisible();
  // Role queries pass over what is hidden from a screen reader, so of the two mounted buttons only
  // the one on the open page counts.
  expect(screen.getByRole('button').elements()).toHaveLength(1);

  // Goes back through the history, not by the page's own button, so the stack has to follow the
  // browser.
  await browser.back();
  await expect.element(page).not.toBeInTheDocument();
  await expect.element(screen.getByText('lively')).toBeVisible();
  await expect.element(screen.getByLabelText('草稿')).toHaveValue('你好');
  await expect.element(opener).toHaveFocus();
});

test('a page that another one slides over takes no more touches', async () => {
  const screen = await show();
  const opener = await screen.getByRole('button', { name: '打开' }).findElement();
  const { left, top } = opener.getBoundingClientRect();
  // Shows that the point does hit the button while nothing is over it; without this the last check
  // could pass for a wrong reason.
  expect(document.elementFromPoint(left + 2, top + 2)).toBe(opener);
  const route = chat();
  const entry = stack.open({ ...route, motion: { ...route.motion, enter: 5000 } });
  await expect.poll(() => entry.driver.value).toBeGreaterThan(0);
  // Measured anew, because the page beneath moves left with the one coming in. `Math.max` keeps
  // the point inside the window, where `elementFromPoint` would otherwise give null and the check
  // would pass without testing anything.
  const { x, y } = opener.getBoundingClientRect();
  expect(document.elementFromPoint(Math.max(1, x + 2), y + 2)).not.toBe(opener);
  entry.driver.finish();
});

test('what came onto a covered page is just there when the page is seen again', async () => {
  const screen = await show();
  const home = (await screen.getByText('首页').findElement()).closest('section');
  const entry = stack.open(chat());
  // The new content must come only once the page is fully covered, so the opening has to be over
  // first.
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  const news = document.createElement('p');
  news.innerHTML = '<style>@keyframes appear { from { opacity: 0 } }</style>新消息';
  // Starts at opacity 0 and takes 60 seconds, far longer than the test. An opacity of 1 at the end
  // therefore means that the animation was brought to its end, not that it ran out.
  news.style.animation = 'appear 60s';
  // It goes with the scrolling, and has no end to be brought to.
  const shade = document.createElement('p');
  shade.style.cssText = 'animation: appear linear; animation-timeline: scroll();';
  home?.append(news, shade);
  entry.pop();
  // Until the leaving page is gone, the one beneath is not yet plainly seen again.
  await entry.gone;
  expect(getComputedStyle(news).opacity).toBe('1');
  expect(shade.getAnimations().map(({ playState }) => playState)).toEqual(['running']);
});

test('what a leaving page uncovers can be touched at once, but nothing on it', async () => {
  const screen = await show();
  const home = (await screen.getByText('首页').findElement()).closest('section');
  const route = chat();
  const entry = stack.open({ ...route, motion: { ...route.motion, exit: 5000 } });
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  const button = await screen.getByRole('button', { name: '返回' }).findElement();
  entry.pop();
  // Past 100, the point 20 px left of the button is still well inside the window, on the strip
  // already uncovered.
  await expect.poll(() => button.getBoundingClientRect().left).toBeGreaterThan(100);
  const { left, top } = button.getBoundingClientRect();
  expect(home?.contains(document.elementFromPoint(left - 20, top + 2))).toBe(true);
  const onPage = document.elementFromPoint(left + 20, top + 2);
  // A touch on the leaving page must neither press its button nor fall through to the page
  // beneath.
  expect([home, button].some((one) => one?.contains(onPage))).toBe(false);
  entry.driver.finish();
});

test('closing a page half-way in turns it round where it is', async () => {
  const screen = await show();
  const route = chat();
  const entry = stack.open({ ...route, motion: { ...route.motion, enter: 2000, exit: 1000 } });
  const page = await screen.getByText('设计组').findElement();
  const left = () => page.getBoundingClientRect().left;
  const start = left();
  // The listener goes on being called after 0.3, which does no harm, as a promise settles once.
  await new Promise<void>((resolve) => {
    entry.driver.listen((value) => value > 0.3 && resolve());
  });
  const turn = left();
  // The two bounds make sure that the turn comes midway: the page has clearly left its start, yet
  // is not at its place. With a start of 390 the turn would have to lie between 10 and 312.
  expect(turn).toBeLessThan(start * 0.8);
  expect(turn).toBeGreaterThan(10);
  entry.pop();
  // Read in the same task as `pop`, before any frame. A precision of 0 allows less than half a
  // pixel, so a jump to either end would show.
  expect(left()).toBeCloseTo(turn, 0);
  // Waits until the page has moved back to the right by more than a pixel, reading its place at
  // each value of the driver.
  await new Promise<void>((resolve) => {
    entry.driver.listen(() => left() > turn + 1 && resolve());
  });
  await entry.gone;
});

test('the page beneath gives way by a third, and only without reduced motion', async () => {
  // Both rounds share one stack, since `beforeEach` runs once for the test. So each round waits
  // until its page is gone and unmounts before the next.
  for (const reduce of [false, true]) {
    const screen = await show(reduce);
    const home = await screen.getByText('首页').findElement();
    const before = home.getBoundingClientRect().left;
    const entry = stack.open(chat());
    await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
    const shifted = before - home.getBoundingClientRect().left;
    // 117 px is 0.3 of the width of 390.
    expect(shifted).toBeCloseTo(reduce ? 0 : 117, 0);
    entry.pop();
    await entry.gone;
    await screen.unmount();
  }
});

test('a page opened while another one leaves takes the page beneath along from where it is', async () => {
  const screen = await show();
  const home = await screen.getByText('首页').findElement();
  const left = () => home.getBoundingClientRect().left;
  const start = left();
  const route = chat();
  // Twenty seconds keep the first page leaving while the second is opened over it.
  const first = stack.open({ ...route, motion: { ...route.motion, exit: 20_000 } });
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  first.pop();
  await new Promise<void>((resolve) => {
    first.driver.listen((value) => value < 0.9 && resolve());
  });
  // At ten minutes this page hardly moves during the test, so a shift of the page beneath could
  // only come from the first one ending.
  const next = stack.open({ ...route, motion: { ...route.motion, enter: 600_000 } });
  await expect.poll(() => next.driver.running).toBe(true);
  const reached = left();
  // The page beneath must still be off its place here, or the comparison at the end would say
  // nothing.
  expect(start - reached).toBeGreaterThan(10);
  first.driver.finish();
  await first.gone;
  await expect.poll(() => stack.layers.value).toHaveLength(1);
  // Gives the view a frame to draw without the first page before the place is measured again.
  await new Promise(requestAnimationFrame);
  expect(left()).toBeCloseTo(reached, 0);
  next.driver.finish();
});

test('what lies under an alert is neither read nor reached by keys, and has its focus back afterwards', async () => {
  const screen = await show();
  const draft = screen.getByLabelText('草稿');
  await draft.click();
  // `expect.unreachable()` throws, so a missing section fails here and `under` is never null
  // further on.
  const under = draft.element().closest('section') ?? expect.unreachable();
  // A screen reader goes on reading what has the focus as it is hidden.
  const hadFocus: boolean[] = [];
  // Has to be watching before the alert opens. One entry of false means that `aria-hidden` changed
  // once, and that the focus had already moved out when the observer was told.
  const observer = new MutationObserver(() => hadFocus.push(under.matches(':focus-within')));
  observer.observe(under, { attributeFilter: ['aria-hidden'] });
  const barrier = { barrierLabel: '', barrierColor: '' };
  const alert = stack.open(MotionRoutes.dialog(() => <button type="button">好</button>, barrier));
  await expect.poll(() => alert.driver.value).toBe(1);
  expect(hadFocus).toEqual([false]);
  expect(screen.getByRole('textbox').elements()).toHaveLength(0);
  const ok = screen.getByRole('button', { name: '好' });
  // Two steps each way, to go past both ends of an alert that has a single button.
  for (const keys of ['{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}', '{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(keys);
    await expect.element(draft).not.toHaveFocus();
  }
  // The steps above may have left the focus elsewhere, so it is set on the button. Going back from
  // the only stop must lead to that stop again.
  ((await ok.findElement()) as HTMLElement).focus();
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(ok).toHaveFocus();
  alert.pop();
  await expect.element(draft).toHaveFocus();
});

test('the Tab key goes round a panel, past what cannot be used and by text that scrolls, and nothing beneath moves', async () => {
  // The button beneath lies under 1000 px of text in a box 100 px high. Focusing it would scroll
  // the box, which is why `scrollTop` is read at the end.
  const screen = await render(
    <div style={{ width: 390, height: 600 }}>
      <PageStackView
        stack={stack}
        root={
          <div data-testid="beneath" style={{ height: 100, overflow: 'auto' }}>
            <p style={{ height: 1000 }} />
            <button type="button">最后一行</button>
          </div>
        }
      />
    </div>,
  );
  // Three stops are expected here: the first button, the field and the scrolling note. The
  // disabled button and the one in the inert part are to be passed over.
  const sheet = stack.open(
    MotionRoutes.sheet(
      () => (
        <div>
          <button type="button">关闭</button>
          <button type="button" disabled>
            保存
          </button>
          <input aria-label="名字" />
          <div inert>
            <button type="button">返回</button>
          </div>
          <div role="note" style={{ height: 40, overflow: 'auto' }}>
            <p style={{ height: 400 }}>很长的说明</p>
          </div>
        </div>
      ),
      { barrierLabel: '', barrierColor: '' },
    ),
  );
  await expect.poll(() => sheet.driver.value).toBe(1);
  // Names the focused element by its label, else its role attribute, else its text, so that all
  // three kinds of stop can be compared as strings.
  const reached = async (keys: string) => {
    await userEvent.keyboard(keys);
    const { activeElement: one } = document;
    return one?.getAttribute('aria-label') ?? one?.getAttribute('role') ?? one?.textContent;
  };
  const way: unknown[] = [];
  // Five steps over three stops: the fourth is on the first button again, and the fifth ends on
  // the field.
  for (let i = 0; i < 5; i++) way.push(await reached('{Tab}'));
  expect(way).toEqual(['关闭', '名字', 'note', '关闭', '名字']);
  // Goes on from the field and writes over the first three entries: back to the button, round the
  // end to the note, then to the field.
  for (let i = 0; i < 3; i++) way[i] = await reached('{Shift>}{Tab}{/Shift}');
  expect(way.slice(0, 3)).toEqual(['关闭', 'note', '名字']);
  expect(screen.getByTestId('beneath').element().scrollTop).toBe(0);
});

test('Escape closes an alert, but neither a page nor a word that is being written', async () => {
  const screen = await show();
  // Lies under the alert, so that the second Escape meets a page.
  stack.open(chat());
  const alert = stack.open(
    MotionRoutes.dialog<boolean>(() => <input aria-label="名字" data-autofocus />, {
      barrierLabel: 'alert',
      barrierColor: '#0008',
    }),
  );
  const field = screen.getByLabelText('名字');
  await expect.element(field).toHaveFocus();
  // Made by hand to carry `isComposing`: in the middle of a word, Escape belongs to the input
  // method. Listeners have run when `dispatchEvent` returns, so the alert can be checked at once.
  const composing = new KeyboardEvent('keydown', {
    key: 'Escape',
    isComposing: true,
    bubbles: true,
  });
  (await field.findElement()).dispatchEvent(composing);
  expect(alert.isTop).toBe(true);

  await userEvent.keyboard('{Escape}');
  await alert.gone;
  await userEvent.keyboard('{Escape}');
  expect(stack.entries.value).toHaveLength(1);
});

test('further quick taps neither close what the first one opened nor meet what it uncovered', async () => {
  const barrier = { barrierLabel: '关闭', barrierColor: '' };
  const grasp = vi.fn();
  const ask = () => {
    // The alert's button is laid out to fill the area, so a click that got through to it would
    // close the alert, and `grasp` would have been called.
    stack.open(
      MotionRoutes.dialog(
        (page) => (
          <button
            type="button"
            style={{ position: 'fixed', inset: 0 }}
            onPointerDown={grasp}
            onClick={() => page.pop()}
          >
            知道了
          </button>
        ),
        barrier,
      ),
    );
  };
  await render(
    <div style={{ width: 390, height: 600 }}>
      <PageStackView
        stack={stack}
        root={
          <button type="button" style={{ width: 390, height: 600 }} onClick={ask}>
            提问
          </button>
        }
      />
    </div>,
  );
  // The first click opens the alert, and the two after it, at 0.2 and 0.4 seconds, must do nothing
  // to it.
  await quickClicks(3);
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  expect(grasp).not.toHaveBeenCalled();
  // Stamped a second later, the first of these is meant for the alert and closes it. The second
  // follows by 0.2 seconds, over the question button just uncovered, and must not ask again.
  await quickClicks(2, { after: 1 });
  await expect.poll(() => stack.layers.value).toHaveLength(0);
});

test('a tap is for what the finger came down on, also when a late answer moves that away', async () => {
  const chosen: string[] = [];
  // The key lets React move the same element when names are put before it, instead of writing
  // another name into it. Rows are 100 px high, so y = 50 is in the first and y = 350 in the
  // fourth.
  const button = (name: string) => (
    <button key={name} type="button" style={{ height: 100 }} onClick={() => chosen.push(name)}>
      {name}
    </button>
  );
  const page = (...names: string[]) => (
    <div style={{ width: 390, height: 600 }}>
      <PageStackView
        stack={stack}
        root={<div style={{ display: 'grid' }}>{names.map((name) => button(name))}</div>}
      />
    </div>
  );
  const screen = await render(page('同意', '拒绝'));
  // The test runs in a frame, while the protocol counts from the corner of the outer page, so the
  // frame's offset is added.
  const frame = window.frameElement?.getBoundingClientRect();
  // `meanwhile` is awaited between the finger coming down and going up, so the layout changes
  // under it.
  const tap = async (y: number, meanwhile: () => Promise<void>) => {
    const at = { x: (frame?.left ?? 0) + 100, y: (frame?.top ?? 0) + y };
    await cdp().send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at] });
    await meanwhile();
    await cdp().send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  };
  // The finger comes down on 同意, which then moves to the second row as 详情 takes its place. The tap
  // still counts for 同意.
  await tap(50, () => screen.rerender(page('详情', '同意', '拒绝')));
  await expect.poll(() => chosen).toEqual(['同意']);
  // Where nothing was, nothing was meant.
  await tap(350, () => screen.rerender(page('详情', '更多', '同意', '拒绝')));
  // An ordinary tap after the empty one: once 详情 has arrived, a wrongly chosen 拒绝 would stand
  // before it in the list.
  await tap(50, async () => {});
  await expect.poll(() => chosen).toEqual(['同意', '详情']);
});

test('a key that reaches the page beneath opens no second page', async () => {
  const screen = await show();
  const opener = await screen.getByRole('button', { name: '打开' }).findElement();
  const route = chat();
  stack.open({ ...route, motion: { ...route.motion, enter: 5000 } });
  await expect.element(screen.getByRole('region', { name: '设计组' })).toHaveFocus();
  // Sets the focus on the opener by script while the page is still coming in, so that Enter is
  // aimed at a button that would push a second page.
  (opener as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  expect(stack.entries.value).toHaveLength(1);
});

test.each([
  ['comes down before', true],
  ['is heard of only after', false],
])('a tap that %s the page came is not for the page', async (_, inTime) => {
  await show(true);
  const frame = window.frameElement?.getBoundingClientRect();
  const at = { x: (frame?.left ?? 0) + 200, y: (frame?.top ?? 0) + 300 };
  // Seconds, as the protocol wants them. Each touch carries its own time, which need not be the
  // time at which it is sent.
  const start = Date.now() / 1000;
  const touch = (type: 'touchStart' | 'touchEnd', after: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchStart' ? [at] : [],
      timestamp: start + after,
    });
  const onClick = vi.fn();
  const cover = () => (
    <button type="button" style={{ width: 390, height: 600 }} onClick={onClick} />
  );

  if (inTime) await touch('touchStart', 0);
  const entry = stack.open(MotionRoutes.push(cover));
  await expect.poll(() => entry.driver.value).toBe(1);
  // Sent when the page already stands, but stamped with a time before it was opened. What counts
  // is when the finger came down, not when the app hears of it.
  if (!inTime) await touch('touchStart', 0);
  await touch('touchEnd', 0.05);
  // The next one is.
  await touch('touchStart', 5);
  // Exactly one click in the end means that the first tap was dropped and this one, five seconds
  // later, was taken.
  await touch('touchEnd', 5.05);
  await expect.poll(() => onClick.mock.calls.length).toBe(1);
});

test('an alert that leaves is no longer there for a screen reader', async () => {
  const screen = await show();
  const barrier = { barrierLabel: '关闭', barrierColor: '' };
  const route = MotionRoutes.dialog(() => <h2>删除设备？</h2>, barrier);
  const entry = stack.open({ ...route, motion: { ...route.motion, exit: 5000 } });
  const alert = screen.getByRole('alertdialog');
  await expect.poll(() => entry.driver.value).toBe(1);
  expect(alert.elements()).toHaveLength(1);
  entry.pop();
  await expect.poll(() => alert.elements()).toHaveLength(0);
  // The layer is still there during its long exit, so the alert was hidden from the query, not
  // merely removed.
  expect(stack.layers.value).toHaveLength(1);
  entry.driver.finish();
});

test('a page has its name as soon as its heading is there', async () => {
  const screen = await show();
  const title = new ValueNotifier('');
  const Late = () => {
    const text = useValue(title);
    return text && <h1>{text}</h1>;
  };
  const entry = stack.open(MotionRoutes.push(() => <Late />));
  // The page has come in fully without a heading, so its name has to follow a later change of its
  // content.
  await expect.poll(() => entry.driver.value).toBe(1);
  title.value = '技能管理';
  await expect.element(screen.getByRole('region', { name: '技能管理' })).toBeInTheDocument();
});

test('a panel stands where its placement says, and a tap beside it closes it', async () => {
  const screen = await show();
  const entry = stack.open(
    MotionRoutes.popover(() => <p style={{ width: 100, height: 50 }}>菜单</p>, {
      barrierLabel: '关闭菜单',
      placement: { place: () => ({ left: 40, top: 60, origin: 'top' }) },
    }),
  ) as PageEntry;
  const panel = await screen.getByText('菜单').findElement();
  await expect.poll(() => entry.driver.value).toBe(1);
  const { left, top } = panel.parentElement?.getBoundingClientRect() ?? {};
  // `place` answers in window coordinates, from which the area's own corner is taken off, so the
  // panel's rectangle must give back the same 40 and 60.
  expect([left, top]).toEqual([40, 60]);
  // Close to the barrier's corner, clear of the panel.
  await screen.getByRole('button', { name: '关闭菜单' }).click({ position: { x: 5, y: 5 } });
  // This wait is itself the check: if the tap did not close the panel, the test would run out of
  // time.
  await entry.gone;
});

// A pane alone fades itself; with text beside it, the element around both fades.
test.each([
  ['an alert', (pane: ReactNode) => pane, 'itself'],
  ['a page with a pane on it', (pane: ReactNode) => [pane, <p key="text">文字</p>], 'around'],
])('%s fades without losing the blur behind the pane', async (_, build, fading) => {
  await show();
  const content = build(<Pane key="pane" />);
  const barrier = { barrierLabel: '', barrierColor: '' };
  const entry = stack.open(MotionRoutes.dialog(() => content, barrier));
  await expect.poll(() => entry.driver.value).toBeGreaterThan(0);
  const pane = document.querySelector('[data-pane]');
  // Looks at the animations of the one element, not of those inside it, and asks whether a
  // keyframe sets opacity.
  const fades = (element: Element | null | undefined) =>
    element?.getAnimations().some(({ effect }) => {
      return (effect as KeyframeEffect).getKeyframes().some((frame) => 'opacity' in frame);
    });
  expect(fades(pane)).toBe(fading === 'itself');
  expect(fades(pane?.parentElement)).toBe(fading === 'around');
});

/** Upon the pages. The clicks carry their own times, so a busy machine does not part them. */
async function quickClicks(count: number, { after: wait = 0 } = {}): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect();
  const at = { x: (frame?.left ?? 0) + 200, y: (frame?.top ?? 0) + 300 };
  const start = Date.now() / 1000 + wait;
  // Three clicks press at 0, 0.2 and 0.4 seconds and release 0.05 after each. A `clickCount` of 1
  // makes them separate clicks, not a double one.
  for (let i = 0; i < count; i++) {
    for (const [type, after] of [
      ['mousePressed', 0],
      ['mouseReleased', 0.05],
    ] as const) {
      const timestamp = start + i * 0.2 + after;
      const event = { type, timestamp, button: 'left', clickCount: 1, ...at } as const;
      await cdp().send('Input.dispatchMouseEvent', event);
    }
  }
}

function Pane() {
  const pane = useRef<HTMLDivElement>(null);
  useFadingPane(pane);
  return <div ref={pane} data-pane />;
}
