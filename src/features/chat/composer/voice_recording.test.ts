import { expect, onTestFinished, test, vi } from 'vitest';
import { VoiceRecording } from './voice_recording';

function record({ sound = 'words', allowed = true } = {}) {
  let now = 0;
  let start = (_started: boolean) => {};
  const gateway = {
    startVoiceRecording: vi.fn(() => new Promise<boolean>((resolve) => (start = resolve))),
    stopVoiceRecording: vi.fn(async () => new File([sound], 'voice.m4a')),
    cancelVoiceRecording: vi.fn(),
  };
  const onRecorded = vi.fn();
  const onFailure = vi.fn();
  const recording = new VoiceRecording({ gateway, nowMs: () => now, onRecorded, onFailure });
  return {
    recording,
    gateway,
    onRecorded,
    onFailure,
    answer: () => start(allowed),
    wait: (ms: number) => {
      now += ms;
    },
  };
}

test.each([
  { name: 'held', ms: 3000, heights: [500], sent: true },
  { name: 'a second', ms: 1000, heights: [500], sent: true },
  { name: 'too short', ms: 999, heights: [500], failure: '说话时间太短' },
  { name: 'not high enough to cancel', ms: 3000, heights: [420], sent: true },
  { name: 'cancelled', ms: 3000, heights: [419] },
  { name: 'brought back', ms: 3000, heights: [300, 450], sent: true },
  { name: 'silent', ms: 3000, heights: [500], sound: '', failure: '录音失败' },
])('$name', async ({ ms, heights, sound, sent = false, failure }) => {
  const { recording, answer, wait, onRecorded, onFailure } = record({ sound });
  const pressed = recording.press(500);
  answer();
  await pressed;
  wait(ms);
  for (const height of heights) recording.move(height);
  await recording.release();
  expect(onRecorded).toHaveBeenCalledTimes(sent ? 1 : 0);
  expect(onFailure.mock.calls).toEqual(failure ? [[failure]] : []);
  expect(recording.state.value).toBeUndefined();
});

test('lifted before the microphone is there, it records nothing', async () => {
  const { recording, gateway, answer } = record();
  const pressed = recording.press(500);
  await recording.release();
  void recording.press(500);
  expect(gateway.startVoiceRecording).toHaveBeenCalledOnce();
  await recording.release();
  answer();
  await pressed;
  expect(recording.state.value).toBeUndefined();
  expect(gateway.cancelVoiceRecording).toHaveBeenCalledOnce();
});

test('held again before the microphone is there, it records, and knows how far up the finger is', async () => {
  const { recording, gateway, answer, wait, onRecorded } = record();
  const pressed = recording.press(500);
  await recording.release();
  void recording.press(600);
  recording.move(519);
  answer();
  await pressed;
  expect(gateway.startVoiceRecording).toHaveBeenCalledOnce();
  expect(recording.state.value?.cancelArmed).toBe(true);
  wait(3000);
  await recording.release();
  expect(onRecorded).not.toHaveBeenCalled();
});

test.each([
  [true, '需要麦克风权限，请在系统设置中开启'],
  [false, '这个地址不是 https，不能录音'],
])('without a microphone it says what is missing (secure address: %s)', async (isSecure, words) => {
  vi.stubGlobal('isSecureContext', isSecure);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { recording, answer, onFailure } = record({ allowed: false });
  const pressed = recording.press(500);
  answer();
  await pressed;
  expect(onFailure).toHaveBeenCalledWith(words);
  expect(recording.state.value).toBeUndefined();
});
