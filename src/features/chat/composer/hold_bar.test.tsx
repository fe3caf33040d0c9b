/*
 * Checks with touch events in a real browser that only the first finger steers a recording, and
 * that removing the bar cancels it.
 */
import { expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { HoldBar } from './hold_bar';
import { VoiceRecording } from './voice_recording';

test('a second finger ends nothing; a chat that closes under the first lets go of the microphone', async () => {
  const gateway = {
    startVoiceRecording: async () => true,
    stopVoiceRecording: vi.fn(async () => undefined),
    cancelVoiceRecording: vi.fn(),
  };
  const recording = new VoiceRecording({
    gateway,
    nowMs: () => 0,
    onFailure: () => {},
    onRecorded: () => {},
  });
  const screen = await render(<HoldBar recording={recording} />);
  const bar = (await screen.getByRole('button').findElement()).getBoundingClientRect();
  // The test page may sit in a frame, whose offset is added to get from its coordinates to those
  // of the whole window.
  const frame = window.frameElement?.getBoundingClientRect();
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...fingers: number[]) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: fingers.map((id) => ({
        id,
        x: (frame?.left ?? 0) + bar.left + 10 + 20 * id,
        y: (frame?.top ?? 0) + bar.top + bar.height / 2,
      })),
    });
  await touch('touchStart', 0);
  // The press starts the recording asynchronously, so the state is polled.
  await expect.poll(() => recording.state.value).toBeDefined();
  await touch('touchStart', 0, 1);
  await touch('touchMove', 0);
  expect(recording.state.value).toBeDefined();

  await screen.unmount();
  expect(gateway.cancelVoiceRecording).toHaveBeenCalledOnce();
  // A stop would finish the recording as if the finger had been lifted; closing must only discard
  // it.
  expect(gateway.stopVoiceRecording).not.toHaveBeenCalled();
  await touch('touchEnd');
});
