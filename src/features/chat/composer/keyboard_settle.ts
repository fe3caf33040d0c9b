import type { ValueListenable } from '../../../core/notifier';
import type { WindowMetrics } from '../../../platform/window_metrics';

const longestWait = 600;

/** Puts the on-screen keyboard away, and resolves once nothing moves any more because of it. */
export async function down(metrics: ValueListenable<WindowMetrics>): Promise<void> {
  if (metrics.value.keyboard <= 0) return;
  (document.activeElement as HTMLElement | null)?.blur();
  const start = await nextFrame();
  let now = start;
  while (metrics.value.keyboard > 0 && now - start < longestWait) now = await nextFrame();
  await nextFrame();
}

function nextFrame(): Promise<number> {
  return new Promise(requestAnimationFrame);
}
