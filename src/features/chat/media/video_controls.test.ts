/*
 * Checks `VideoControls` against a fake player and fake timers: when the controls hide, what a
 * scrub shows and when it seeks, and what a failed start leaves behind. Each test builds its own
 * pair with `start`, then moves the clock around the 2500 ms rest time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { VideoControls } from './video_controls';

class FakePlayer {
  readonly changes = new Emitter();
  isPlaying = true;
  position = 0;
  duration = 180_000;
  readonly play = vi.fn(async () => this.#be(true));
  readonly pause = vi.fn(() => this.#be(false));
  readonly seekTo = vi.fn();

  /**
   * Changes the state before telling it, so listeners that read `isPlaying` see the new value.
   */
  #be(playing: boolean) {
    this.isPlaying = playing;
    this.changes.emit();
  }
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function start() {
  const player = new FakePlayer();
  return { player, controls: new VideoControls(player) };
}

test('the controls leave a playing video to itself, and stay with one that rests', async () => {
  const { controls } = start();
  vi.advanceTimersByTime(2499);
  expect(controls.isShown).toBe(true);
  vi.advanceTimersByTime(1);
  expect(controls.isShown).toBe(false);

  // The tap shows the controls and starts a new rest time; the pause 2000 ms later must clear that
  // timer.
  controls.toggle();
  vi.advanceTimersByTime(2000);
  await controls.togglePlayback();
  vi.advanceTimersByTime(10_000);
  expect(controls.isShown).toBe(true);
  await controls.togglePlayback();
  expect(controls.isShown).toBe(true);
  vi.advanceTimersByTime(2500);
  expect(controls.isShown).toBe(false);
});

test('a finger on the scrubber shows its place, and only lifting it goes there', () => {
  const { player, controls } = start();
  player.position = 45_000;
  expect(controls.progress).toBe(0.25);
  controls.scrubTo(0.5);
  vi.advanceTimersByTime(10_000);
  expect([controls.isShown, controls.position, controls.progress]).toEqual([true, 90_000, 0.5]);
  // Cancelling clears the scrub, so the `endScrub` after it returns early and seeks nowhere.
  controls.cancelScrub();
  controls.endScrub();
  expect(player.seekTo).not.toHaveBeenCalled();
  expect(controls.position).toBe(45_000);

  controls.scrubTo(0.5);
  controls.endScrub();
  expect(player.seekTo.mock.calls).toEqual([[90_000]]);
  vi.advanceTimersByTime(2500);
  expect(controls.isShown).toBe(false);

  // Recordings often don't say how long they are.
  player.duration = 0;
  // With a duration of 0 the seek is left out, so the count stays at the one from before.
  controls.scrubTo(0.8);
  controls.endScrub();
  expect(player.seekTo).toHaveBeenCalledOnce();
});

test('a video that will not go on leaves its controls in sight', async () => {
  const { player, controls } = start();
  player.pause();
  // The rejection replaces the fake's own `play` once, so `isPlaying` stays false and keeps the
  // controls shown.
  player.play.mockRejectedValueOnce(new Error('gone'));
  await controls.togglePlayback();
  vi.advanceTimersByTime(10_000);
  expect(controls.isShown).toBe(true);
});
