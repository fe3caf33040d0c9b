import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { watchDrag } from './pointer_drag';
import { clickAfterDrags } from './taps_after_drags';

interface Finger {
  readonly id?: number;
  readonly x?: number;
  readonly y?: number;
}

/** After how many milliseconds which fingers are where, seen from the middle of the button; or the phone opens a menu. */
type Path = readonly (readonly [ms: number, ...Finger[]] | readonly [ms: number, 'menu'])[];

const here: Finger = {};
const beside: Finger = { id: 1, x: 60 };
/** The browser takes it for a fling, and the next tap for what ends that. */
const swipe: Path = [[0, here], [16, { x: 40 }], [32, { x: 80 }], [48, { x: 120 }], [64]];
/** The app alone follows it, so the browser goes on to count taps by itself. */
const pull: Path = [[0, here], [16, { y: 40 }], [32, { y: 80 }], [48, { y: 120 }], [64]];

const onDrag = { onStart() {}, onMove() {}, onEnd() {}, onCancel() {} };

test.each<[string, Path, Path, number]>([
  ['a tap clicks once', swipe, [[0, here], [60]], 1],
  ['a tap that the browser counts, too, clicks once', pull, [[0, here], [60]], 1],
  ['out and back is no tap', swipe, [[0, here], [50, { y: 40 }], [100, here], [150]], 0],
  ['a second finger makes it no tap', swipe, [[0, here], [20, here, beside], [40, here], [60]], 0],
  ['nor does one that stays longer', swipe, [[0, here], [20, here, beside], [40, beside], [60]], 0],
  ['a menu came before the finger went', swipe, [[0, here], [400, 'menu'], [450]], 0],
])('right after a drag: %s', async (_, drag, path, clicks) => {
  onTestFinished(clickAfterDrags());
  const onClick = vi.fn();
  const style = { width: 300, height: 300, touchAction: 'pan-y' };
  const screen = await render(<button type="button" style={style} onClick={onClick} />);
  const button = screen.getByRole('button').element() as HTMLElement;
  onTestFinished(watchDrag(button, { axis: 'y' }, onDrag));

  await play(drag, button);
  await play(path, button);
  // The browser's own click comes a little later.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(onClick).toHaveBeenCalledTimes(clicks);
});

test.each([
  ['alone', swipe],
  ['as the browser does, where it counts the tap, too', pull],
])('right after a drag, a tap puts the cursor where it is: %s', async (_, drag) => {
  onTestFinished(clickAfterDrags());
  const line = { height: 900, font: '20px/100px monospace', touchAction: 'pan-y' };
  const screen = await render(
    <div style={{ height: 300, overflow: 'hidden' }}>
      <textarea style={line} defaultValue={'line\n'.repeat(9)} />
    </div>,
  );
  const field = screen.getByRole('textbox').element() as HTMLTextAreaElement;
  onTestFinished(watchDrag(field, { axis: 'y' }, onDrag));
  field.setSelectionRange(45, 45);
  await play(drag, field.parentElement as HTMLElement);
  await play([[0, here], [60]], field.parentElement as HTMLElement);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(document.activeElement).toBe(field);
  expect(field.selectionStart).toBe(9);
});

/** The events carry their own times, so a busy machine does not slow the fingers down. */
async function play(path: Path, button: HTMLElement): Promise<void> {
  const { left, top, width, height } = button.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect();
  const middle = {
    x: (frame?.left ?? 0) + left + width / 2,
    y: (frame?.top ?? 0) + top + height / 2,
  };
  const start = Date.now();
  let down = 0;
  for (const [ms, ...fingers] of path) {
    if (fingers[0] === 'menu') {
      button.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
      continue;
    }
    const touchPoints = (fingers as Finger[]).map(({ id = 0, x = 0, y = 0 }) => ({
      id,
      x: middle.x + x,
      y: middle.y + y,
    }));
    const isMore = touchPoints.length > down;
    down = touchPoints.length;
    await cdp().send('Input.dispatchTouchEvent', {
      type: isMore ? 'touchStart' : down > 0 ? 'touchMove' : 'touchEnd',
      timestamp: (start + ms) / 1000,
      touchPoints,
    });
  }
}
