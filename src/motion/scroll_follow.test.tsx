/*
 * Runs `ScrollFollow` on a real scroller, 100 px high with 1000 px of content: offsets end at 900,
 * and moves over 150 px jump.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ScrollFollow } from './scroll_follow';

let scroller: HTMLElement;
let follow: ScrollFollow;

beforeEach(() => {
  scroller = document.createElement('div');
  scroller.style.cssText = 'height: 100px; overflow: auto';
  scroller.innerHTML = '<div style="height: 1000px"></div>';
  document.body.append(scroller);
  follow = new ScrollFollow(scroller);
});
afterEach(() => {
  follow.dispose();
  scroller.remove();
});

test('glides near, jumps far, and never past the end', async () => {
  const near = follow.toOffset(120);
  expect(scroller.scrollTop).toBe(0);
  await near;
  expect(scroller.scrollTop).toBe(120);
  // 5000 is cut to 900, which is 780 px from 120, so it jumps before anything is awaited.
  void follow.toOffset(5000);
  expect(scroller.scrollTop).toBe(900);
  // From 900 it jumps to half a view, 50, and glides from there.
  const up = follow.toTop();
  expect(scroller.scrollTop).toBe(50);
  await up;
  expect(scroller.scrollTop).toBe(0);
});

test('leaves the list to the member while a finger is on it', async () => {
  const glide = follow.toOffset(120);
  scroller.dispatchEvent(new PointerEvent('pointerdown'));
  await glide;
  expect(scroller.scrollTop).toBe(0);
  // Less than 150 ms after the touch this returns without moving; `force` skips that check.
  await follow.toBottom();
  expect(scroller.scrollTop).toBe(0);
  await follow.toOffset(120, { force: true });
  expect(scroller.scrollTop).toBe(120);
});
