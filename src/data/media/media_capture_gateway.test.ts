/*
 * Runs the gateway against a fake picker, a fixed picture size and fake recorders, with a clock
 * that stands at 1000 until a test moves it. Each test gets a new gateway and an empty list of
 * recorders, which fills in the order of the starts, so a test can tell which recorder was
 * disposed of.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VoiceRecorder } from '../../platform/voice_recorder';
import { MediaCaptureGateway, mimeOfName } from './media_capture_gateway';

const pick = vi.fn<() => Promise<File | undefined>>();
let recorders: VoiceRecorder[];
/**
 * Read when a recorder is created, so a test must replace it before it calls
 * `startVoiceRecording`.
 */
let start: () => Promise<void>;
let gateway: MediaCaptureGateway;

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  recorders = [];
  start = async () => {};
  gateway = new MediaCaptureGateway({
    picker: { pick },
    imageSizeOf: async () => ({ w: 4, h: 3 }),
    createRecorder: () => {
      const stop = vi.fn(async () => new Blob(['sound'], { type: 'audio/mp4' }));
      const recorder = { start, stop, dispose: vi.fn() };
      recorders.push(recorder);
      return recorder;
    },
  });
});
afterEach(() => {
  // Must come before the real timers return; a permission timeout that was not cleared would show
  // up here.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test.each([
  ['a.b.JPEG', 'image/jpeg'],
  ['a.heic', 'image/heic'],
  ['a.tiff', undefined],
  ['png', undefined],
])('by its name %j is %j', (name, mime) => expect(mimeOfName(name)).toBe(mime));

test('a picked picture comes with its type and size, a huge one without the size', async () => {
  const file = new File(['x'], 'a.png');
  pick.mockResolvedValue(file);
  const picked = { file, name: 'a.png', mime: 'image/png' };
  expect(await gateway.pickImage(false)).toEqual({ file: { ...picked, w: 4, h: 3 } });
  // An own property hides the real size of one byte; 60,000,000 is above the limit of 52,428,800,
  // so the size in pixels is not looked up.
  Object.defineProperty(file, 'size', { value: 60_000_000 });
  expect(await gateway.pickImage(false)).toEqual({ file: picked });
});

test('backing out is no failure, and failures have their words', async () => {
  // The first call uses up the undefined, and both later ones reject, so the order of the calls
  // below matters.
  pick.mockResolvedValueOnce(undefined).mockRejectedValue(new Error());
  expect(await gateway.pickImage(true)).toEqual({});
  expect(await gateway.pickImage(true)).toEqual({
    error: '相机不可用或未授权，请检查系统设置',
  });
  expect(await gateway.pickImage(false)).toEqual({ error: '选取图片失败' });
});

test('a recording ends as a file, or in nothing', async () => {
  expect(await gateway.stopVoiceRecording()).toBeUndefined();
  expect(await gateway.startVoiceRecording()).toBe(true);
  // The second start succeeds first and then replaces the running recorder, which is disposed of.
  expect(await gateway.startVoiceRecording()).toBe(true);
  expect(recorders[0]?.dispose).toHaveBeenCalled();
  const sound = await gateway.stopVoiceRecording();
  expect(sound).toMatchObject({ name: 'kelvo-voice-1000.m4a', type: 'audio/mp4', size: 5 });
  expect(recorders[1]?.dispose).toHaveBeenCalled();

  await gateway.startVoiceRecording();
  gateway.cancelVoiceRecording();
  expect(recorders[2]?.dispose).toHaveBeenCalled();
  expect(await gateway.stopVoiceRecording()).toBeUndefined();
});

test('without an answer about the microphone for six seconds, nothing is recorded', async () => {
  // A promise that never settles leaves the timeout of 6000 ms as the only way to an answer.
  start = () => new Promise(() => {});
  const started = gateway.startVoiceRecording();
  await vi.advanceTimersByTimeAsync(6000);
  expect(await started).toBe(false);
  expect(recorders[0]?.dispose).toHaveBeenCalled();
});
