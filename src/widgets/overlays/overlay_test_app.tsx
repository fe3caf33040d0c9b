import type { ReactNode } from 'react';
import { onTestFinished } from 'vitest';
import { cdp, type Locator, page, type UserEventClickOptions } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import type { ProviderContainer } from '../../core/providers';
import { ContainerContext } from '../../core/use_provider';
import { BackHistory } from '../../motion/pages/back_history';
import { FakeHistory } from '../../motion/pages/fake_history';
import { PageStack } from '../../motion/pages/page_stack';
import { PageStackView } from '../../motion/pages/page_stack_view';
import { noInsets, type WindowMetrics } from '../../platform/window_metrics';
import '../theme.css';
import { TypingInSight } from '../keyboard/typing_in_sight';
import { KelvoOverlays } from './kelvo_overlays';
import { KelvoToast } from './kelvo_toast';
import { KelvoToastHost } from './toast_host';

/** For tests: a phone with nothing on it but overlays; what opens finds its providers in `container`. */
export async function showOverlayApp(
  root: ReactNode = <p>首页</p>,
  container: ProviderContainer | null = null,
) {
  const metrics = new ValueNotifier<WindowMetrics>({
    width: 390,
    height: 844,
    viewPadding: noInsets,
    keyboard: 0,
    navigationKeys: false,
    textScale: 1,
  });
  const browser = new FakeHistory();
  const stack = new PageStack(new BackHistory(browser));
  const toast = new KelvoToast();
  const typing = new TypingInSight(metrics);
  onTestFinished(() => typing.dispose());
  clickLikePeople(stack);
  document.body.style.margin = '0';
  const screen = await render(
    <div style={{ position: 'relative', height: 844 }}>
      <ContainerContext value={container}>
        <KelvoToastHost toast={toast} metrics={metrics}>
          <PageStackView stack={stack} root={root} />
        </KelvoToastHost>
      </ContainerContext>
    </div>,
  );
  return { screen, browser, stack, toast, metrics, overlays: new KelvoOverlays(stack, metrics) };
}

/** People click what stands. On a busy machine a test is quicker, and a page ignores a click that began before it came. */
function clickLikePeople({ layers }: PageStack): void {
  const locators = Object.getPrototypeOf(page.getByText(''));
  const { click } = locators;
  locators.click = async function (this: Locator, options?: UserEventClickOptions) {
    const stands = () => layers.value.every(({ phase }) => phase !== 'moving');
    // Tests that stop the time click in the middle of a movement.
    const latest = performance.now() + 1000;
    while (!stands() && performance.now() < latest) await new Promise(requestAnimationFrame);
    return click.call(this, options);
  };
  onTestFinished(() => {
    locators.click = click;
  });
}

/**
 * A real finger on the element's centre: `path` tells how far from there it goes, and in how many milliseconds.
 * The events carry their own times, so a busy machine does not slow the finger down.
 */
export async function touch(
  element: Element,
  path: readonly { y: number; ms: number }[],
): Promise<void> {
  const { left, top, width, height } = element.getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect();
  const x = (frame?.left ?? 0) + left + width / 2;
  const start = (frame?.top ?? 0) + top + height / 2;
  let time = Date.now();
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      timestamp: time / 1000,
      touchPoints: y === undefined ? [] : [{ x, y: start + y }],
    });
  await send('touchStart', 0);
  let from = 0;
  for (const { y, ms } of path) {
    if (y === from) await new Promise((resolve) => setTimeout(resolve, ms));
    const steps = Math.ceil(ms / 16);
    for (let step = 1; step <= steps; step++) {
      time += ms / steps;
      if (y !== from) await send('touchMove', from + ((y - from) * step) / steps);
    }
    from = y;
  }
  await send('touchEnd');
}
