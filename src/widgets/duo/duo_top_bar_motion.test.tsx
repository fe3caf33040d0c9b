import { beforeEach, expect, test } from 'vitest';
import type { DuoTopBarRegion } from '../../core/duo_strip_regions';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { MotionMuteScope } from '../../motion/motion_scope';
import { playOut, standAt, stopTime } from '../../motion/test_time';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { showOverlayApp } from '../overlays/overlay_test_app';
import { DuoTopBarRegionContext, useDuoTopBar } from './duo_top_bar';
import { DuoTopBarMotion } from './duo_top_bar_motion';

beforeEach(stopTime);

const region = new ValueNotifier<DuoTopBarRegion | undefined>(undefined);
const mute = new ValueNotifier(false);
const beside = { bottom: 80, maxRight: 390 };
const corner = { bottom: 80, maxRight: 300 };
/** Where the bar stands when the system keeps nothing free above it. */
const usualTop = 8;

beforeEach(() => {
  region.value = undefined;
  mute.value = false;
});

function Page() {
  return (
    <DuoTopBarMotion layout={useDuoTopBar({ barHeight: 44 })}>
      <KelvoGlassSurface glassKind="regular" radius={22} data-testid="pane">
        <p style={{ margin: 0, paddingRight: 'var(--bar-right)' }}>标题</p>
      </KelvoGlassSurface>
    </DuoTopBarMotion>
  );
}

function App() {
  return (
    <MotionMuteScope mute={useValue(mute)}>
      <DuoTopBarRegionContext value={useValue(region)}>
        <Page />
      </DuoTopBarRegionContext>
    </MotionMuteScope>
  );
}

async function showBar() {
  const { screen, metrics } = await showOverlayApp(<App />);
  const pane = screen.getByTestId('pane').element();
  const top = () => pane.getBoundingClientRect().top;
  const opacity = () => Number(getComputedStyle(pane).opacity);
  const title = screen.getByText('标题').element();
  const rightInset = () => Number.parseFloat(getComputedStyle(title).paddingRight);
  return { pane, bar: pane.parentElement as HTMLElement, metrics, top, opacity, rightInset };
}

test('a bar fades out where it is before it shows in its lifted place', async () => {
  const { bar, pane, top, opacity } = await showBar();
  region.value = beside;
  await expect.poll(() => pane.getAnimations().length).toBe(1);
  standAt(pane, 60);
  expect([top(), opacity() < 1, getComputedStyle(bar).opacity]).toEqual([usualTop, true, '1']);
  playOut();
  await expect.poll(top).toBe(24);
  standAt(pane, 0);
  expect(opacity()).toBe(0);
  playOut();
  expect(opacity()).toBe(1);
});

test('a bar that need not rise after all comes back', async () => {
  const { pane, top, opacity } = await showBar();
  region.value = beside;
  await expect.poll(() => pane.getAnimations().length).toBe(1);
  region.value = undefined;
  await expect.poll(opacity).toBe(1);
  expect(top()).toBe(usualTop);
});

test('beside the corner, the inset moves on from where it is', async () => {
  region.value = beside;
  const { bar, rightInset } = await showBar();
  expect(rightInset()).toBe(16);
  region.value = corner;
  await expect.poll(() => bar.getAnimations().length).toBe(1);
  standAt(bar, 40);
  expect(rightInset()).toBeGreaterThan(16);
  expect(rightInset()).toBeLessThan(90);
  playOut();
  expect(rightInset()).toBe(90);
});

test('unseen, and when the device is turned, it is in its place at once', async () => {
  const { pane, metrics, top } = await showBar();
  mute.value = true;
  await new Promise(requestAnimationFrame);
  region.value = beside;
  await expect.poll(top).toBe(24);
  expect(pane.getAnimations()).toEqual([]);

  mute.value = false;
  metrics.value = { ...metrics.value, width: 844, height: 390 };
  region.value = undefined;
  await expect.poll(top).toBe(usualTop);
  expect(pane.getAnimations()).toEqual([]);
});
