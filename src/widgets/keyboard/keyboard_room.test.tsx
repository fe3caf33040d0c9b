/*
 * Puts a paragraph into a real scroller and raises and lowers a keyboard through the metrics, to
 * check the scroll offset on the way there and back.
 */
import { expect, onTestFinished, test } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import { KeyboardRoom } from './keyboard_room';

test('a field that the keyboard would cover moves up, and back when the keyboard goes', async () => {
  const scroller = document.createElement('div');
  scroller.style.cssText = 'position:fixed; inset:0 0 auto; height:600px; overflow:auto';
  scroller.innerHTML = '<div style="height:400px"></div><p style="height:100px;margin:0"></p>';
  scroller.append(Object.assign(document.createElement('div'), { style: 'height:2000px' }));
  document.body.append(scroller);
  const metrics = new ValueNotifier({ height: 600, keyboard: 0 });
  const room = new KeyboardRoom(scroller, metrics);
  onTestFinished(() => {
    room.dispose();
    scroller.remove();
  });
  scroller.scrollTop = 30;
  const face = scroller.querySelector('p') as HTMLElement;

  // The paragraph ends at 400 + 100 - 30 = 470, above the limit of 592 without a keyboard, so
  // nothing scrolls yet, but offset 30 is remembered.
  room.enter(face);
  expect(scroller.scrollTop).toBe(30);
  metrics.value = { height: 600, keyboard: 300 };
  // The limit is now 292, so the page scrolls on by 178.
  await expect.poll(() => face.getBoundingClientRect().bottom).toBe(600 - 300 - 8);
  metrics.value = { height: 600, keyboard: 0 };
  await expect.poll(() => scroller.scrollTop).toBe(30);
});
