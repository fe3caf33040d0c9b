/*
 * Renders the scaffold and the state zone in the overlay test app and reads the result from the
 * DOM. The bar's title and edge are judged by their `data-shown` attributes after real scrolling,
 * so those tests wait or poll until the observers have reported. The other tests cover the way
 * back, which depends on the page stack, and the retry button's guard against double runs.
 */
import { expect, test } from 'vitest';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { showOverlayApp } from '../overlays/overlay_test_app';
import { ContactsNavScaffold, useBarHeading } from './contacts_nav_scaffold';
import { ContactsStateZone } from './contacts_state_zone';

function Heading() {
  return (
    <div ref={useBarHeading()} style={{ height: 100 }}>
      一个组织
    </div>
  );
}

function Page() {
  return (
    <ContactsNavScaffold title="标题">
      <Heading />
      <div data-testid="inner" style={{ height: 300, overflow: 'auto' }}>
        <div style={{ height: 900 }} />
      </div>
      <div style={{ height: 2000 }} />
    </ContactsNavScaffold>
  );
}

test('the title shows once the heading is under the bar, which is set off as soon as the page is scrolled', async () => {
  const { screen } = await showOverlayApp(<Page />);
  const title = await screen.getByRole('heading', { name: '标题' }).findElement();
  const edge = await screen.getByTestId('scroll-edge-top').findElement();
  const inner = await screen.getByTestId('inner').findElement();
  const scroller = inner.parentElement as HTMLElement;
  const shown = () => [title.hasAttribute('data-shown'), edge.hasAttribute('data-shown')];
  // Scrolling the inner list must not count as scrolling the page, and 2 px of the page itself is
  // still too little to set the bar off.
  inner.scrollTop = 200;
  scroller.scrollTop = 2;
  // Nothing is expected to change, so there is nothing to poll for; the pause gives a wrong change
  // time to happen.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(shown()).toEqual([false, false]);
  scroller.scrollTop = 50;
  await expect.poll(shown).toEqual([false, true]);
  // The heading is 100 px high: at 50 it still shows in part, at 101 it is wholly under the bar.
  scroller.scrollTop = 101;
  await expect.poll(shown).toEqual([true, true]);
  scroller.scrollTop = 0;
  await expect.poll(shown).toEqual([false, false]);
});

test('the title does not flash when the member comes back to the page', async () => {
  const { screen, stack } = await showOverlayApp(<Page />);
  const title = await screen.getByRole('heading', { name: '标题' }).findElement();
  const heading = await screen.getByText('一个组织').findElement();
  const covered = new Promise<void>((resolve) => {
    // A covered page's heading is reported with no height, which is how the test knows that the
    // page is really covered.
    const watch = new IntersectionObserver((entries) => {
      if (entries.some((entry) => entry.boundingClientRect.height === 0)) resolve();
    });
    watch.observe(heading);
  });
  stack.open(MotionRoutes.push(() => <p>另一页</p>));
  await covered;
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(title.hasAttribute('data-shown')).toBe(false);
});

test('only a page over another has a way back', async () => {
  const { screen, stack } = await showOverlayApp(<Page />);
  expect(screen.getByRole('button', { name: '返回' }).elements()).toHaveLength(0);
  stack.open(MotionRoutes.push(() => <Page />));
  await screen.getByRole('button', { name: '返回' }).click();
  await expect.poll(() => stack.entries.value).toHaveLength(0);
});

test('a retry runs once at a time, and may fail', async () => {
  let runs = 0;
  let end = () => {};
  const retry = () => {
    runs += 1;
    return new Promise((_, reject) => {
      end = () => reject(new Error());
    });
  };
  const { screen } = await showOverlayApp(
    <ContactsStateZone failed title="加载失败" top={0} onRetry={retry} />,
  );
  const button = screen.getByRole('button', { name: '重试' });
  await button.click();
  await button.click();
  expect(runs).toBe(1);
  end();
  // Clicks until one is taken, as the button is free again only after the rejection has been
  // handled. The second run never settles, so the count stays at 2.
  await expect
    .poll(async () => {
      await button.click();
      return runs;
    })
    .toBe(2);
});
