import type { ValueListenable } from '../../core/notifier';
import type { WindowMetrics } from '../../platform/window_metrics';

type Metrics = ValueListenable<Pick<WindowMetrics, 'keyboard'>>;

const longestWait = 600;

/** Puts the on-screen keyboard away, and waits until the page stands still again. */
export async function down(metrics: Metrics): Promise<void> {
  if (metrics.value.keyboard <= 0) return;
  const focused = document.activeElement;
  if (focused instanceof HTMLElement) focused.blur();
  const start = await nextFrame();
  let now = start;
  while (metrics.value.keyboard > 0 && now - start < longestWait) now = await nextFrame();
  await nextFrame();
}

/** Where the element rests without the keyboard, for a popover beside it; undefined when it is gone by then. */
export async function anchorOf(element: Element, metrics: Metrics): Promise<DOMRect | undefined> {
  await down(metrics);
  return element.isConnected ? element.getBoundingClientRect() : undefined;
}

function nextFrame(): Promise<number> {
  return new Promise((resolve) => requestAnimationFrame(resolve));
}
