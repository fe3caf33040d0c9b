/*
 * Drives swipe rows with real touch input and measures where they come to stand. The rows rendered
 * by `show` share one `openSwipe`, as in a list, and `pull` sends the touches with timestamps of
 * its own, so that speed depends on the numbers given and not on how fast the test runs. With
 * reduced motion the rows settle without an animation, yet positions are polled, because a change
 * reaches the screen later than the call that caused it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import { MotionReduceScope } from '../../motion/motion_scope';
import { SwipeReveal } from './swipe_reveal';

/**
 * Shared by all tests here, so each has to start with no open row and no recorded calls.
 */
const openSwipe = new ValueNotifier<string | undefined>(undefined);
const onTap = vi.fn();
const onAction = vi.fn();

beforeEach(() => {
  openSwipe.value = undefined;
  onTap.mockReset();
  onAction.mockReset();
});

async function show(keys: readonly string[]) {
  const screen = await render(
    <MotionReduceScope reduce>
      <div style={{ width: 360 }}>
        {keys.map((key) => (
          <SwipeReveal
            key={key}
            rowKey={key}
            openSwipe={openSwipe}
            actions={(close) => (
              <button
                type="button"
                onClick={() => {
                  // Closing first clears `openSwipe`, as `SwipeReveal` asks of its actions.
                  close();
                  onAction();
                }}
              >
                关闭 {key}
              </button>
            )}
          >
            <button type="button" style={{ width: '100%', height: 72 }} onClick={onTap}>
              {key}
            </button>
          </SwipeReveal>
        ))}
      </div>
    </MotionReduceScope>,
  );
  // `exact` is needed because the action's name contains the key as well.
  const row = (key: string) => screen.getByRole('button', { name: key, exact: true }).element();
  /** How far the row stands to the left of its place, once it has followed the finger. */
  const pulledBy = async (key: string) => {
    // A frame passes first, so that a position just set has reached the layout.
    await new Promise((resolve) => requestAnimationFrame(resolve));
    const place = screen.container.getBoundingClientRect();
    return Math.round(Math.abs(row(key).getBoundingClientRect().left - place.left));
  };
  return { row, pulledBy };
}

/** A finger pulls the row by `way` in `ms`; after a slow pull it rests before it is lifted. */
async function pull(element: Element, way: number, { ms = 400, lift = true } = {}) {
  const { left, top } = element.getBoundingClientRect();
  // The touches are sent in coordinates of the outer page, while elements are measured inside the
  // test's frame. Without a frame the fallback starts at 0 and is as wide as the window, which
  // makes the scale 1.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  // The test's frame may be shown smaller than it is.
  const scale = frame.width / innerWidth;
  // Seconds, as the protocol expects; only this variable moves the clock of the gesture.
  let time = Date.now() / 1000;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', moved?: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      timestamp: time,
      touchPoints:
        moved === undefined
          ? []
          : [
              {
                x: frame.left + scale * (left + 340 + moved),
                y: frame.top + scale * (top + 36),
              },
            ],
    });
  await touch('touchStart', 0);
  // The first pixels only tell the direction.
  await touch('touchMove', -16);
  for (let step = 1; step <= 4; step++) {
    // Four steps share `ms`, and 4000 also turns milliseconds into seconds: 400 ms gives 0.1 s a
    // step.
    time += ms / 4000;
    await touch('touchMove', -16 + (way * step) / 4);
  }
  // The rest lets the speed fade before the lift, so that the distance decides. A quick pull skips
  // it and is judged as a fling.
  if (ms >= 400) time += 0.2;
  if (lift) await touch('touchEnd');
}

// Half of the default width of 222 is 111, so 100 falls back and 112 opens. The flick covers 40
// pixels in 60 ms, about 667 a second, which is over the 400 that open a row whatever the
// distance.
test.each([
  ['a slow pull of less than half closes again', -100, 400, 0],
  ['a slow pull of half opens', -112, 400, 222],
  ['a flick opens, however short', -40, 60, 222],
])('%s', async (_, way, ms, shown) => {
  const { row, pulledBy } = await show(['a']);
  await pull(row('a'), way, { ms });
  await expect.poll(() => pulledBy('a')).toBe(shown);
  expect(openSwipe.value).toBe(shown ? 'a' : undefined);
  expect(onTap).not.toHaveBeenCalled();
});

test('beyond its width the row resists, and stops at 252', async () => {
  const { row, pulledBy } = await show(['a']);
  await pull(row('a'), -272, { lift: false });
  // 50 pixels beyond the width count for 0.3 each: 222 + 15 = 237.
  expect(await pulledBy('a')).toBe(237);
  await pull(row('a'), -350, { lift: false });
  // Even from a closed row, 350 would give 222 + 38.4 = 260.4, which is cut to 222 + 30.
  expect(await pulledBy('a')).toBe(252);
});

test('one row is open at a time, and a tap on it only closes it', async () => {
  const { row, pulledBy } = await show(['a', 'b']);
  await pull(row('a'), -150);
  // Opening b writes its key to `openSwipe`, and a closes on hearing a key that isn't its own.
  await pull(row('b'), -150);
  await expect.poll(() => pulledBy('a')).toBe(0);
  expect(openSwipe.value).toBe('b');
  (row('b') as HTMLElement).click();
  await expect.poll(() => pulledBy('b')).toBe(0);
  expect([openSwipe.value, onTap.mock.calls.length]).toEqual([undefined, 0]);
  // The row is closed again, so the same click now reaches the button inside it.
  (row('b') as HTMLElement).click();
  expect(onTap).toHaveBeenCalledOnce();
});

test('the second tap of a double tap on an action meets nothing, wherever the rows are by then', async () => {
  const { row, pulledBy } = await show(['a', 'b']);
  await pull(row('a'), -150);
  await expect.poll(() => pulledBy('a')).toBe(222);
  const action = [...document.querySelectorAll('button')].find(
    (one) => one.textContent === '关闭 a',
  );
  action?.click();
  // Neither this event nor `click()` carries coordinates, so both lie at 0, 0 and the touch counts
  // as near. It lands on another row on purpose: place and time decide, not the element.
  row('b').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  (row('b') as HTMLElement).click();
  expect([onAction.mock.calls.length, onTap.mock.calls.length]).toEqual([1, 0]);
  // Only one click is swallowed; the next one gets through.
  (row('b') as HTMLElement).click();
  expect(onTap).toHaveBeenCalledOnce();
});
