/*
 * Tries the handling of pictures, files and sound on real browser objects such as canvases, object
 * URLs and audio streams. Steps that would leave the page or wait for a person are replaced: the
 * new tab, the download, the share sheet, the file chooser and the microphone prompt. The
 * replacements note what they were asked for or answer as a person would, and the tests compare
 * those notes with what the callers got back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { BrowserFileHandover } from './file_handover';
import { FileUrls } from './file_urls';
import { BrowserImagePicker } from './image_picker';
import { imageSizeOf } from './image_size';
import { BrowserVoiceRecorder } from './voice_recorder';

afterEach(() => vi.restoreAllMocks());

test('the size of a picture is read, and what is none has none', async () => {
  const canvas = new OffscreenCanvas(30, 20);
  // Chromium refuses to convert a canvas that never had a context.
  canvas.getContext('2d');
  expect(await imageSizeOf(await canvas.convertToBlob())).toEqual({ w: 30, h: 20 });
  expect(await imageSizeOf(new Blob(['no picture']))).toBeUndefined();
});

test('only files that can hold no script are opened, the others are saved', () => {
  // A window as the answer stands for a tab that did open; null, further down, for one that was
  // blocked.
  const opened = vi.spyOn(window, 'open').mockReturnValue(window);
  const saved: string[] = [];
  // A plain function, since an arrow function would not get the clicked link as `this`.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push(this.download);
  });
  const handover = new BrowserFileHandover();
  const open = (name: string, type: string) =>
    handover.open(new File(['<script>'], name, { type }));
  open('a.png', 'image/png');
  open('a.pdf', 'application/pdf');
  expect(opened).toHaveBeenCalledTimes(2);
  // `isInert` matches the whole type and allows no plus sign, comma or second slash in an image,
  // audio or video type. So 'image/x+xml' and 'video/a,text/html' fail it, though they begin like
  // harmless ones.
  for (const type of [
    'text/html',
    'image/svg+xml',
    'image/x+xml',
    'text/xml',
    'video/a,text/html',
    '',
  ])
    open(type, type);
  expect(opened).toHaveBeenCalledTimes(2);
  expect(saved).toHaveLength(6);
  // The browser may allow no new tab.
  opened.mockReturnValue(null);
  open('b.png', 'image/png');
  expect(saved.at(-1)).toBe('b.png');
});

test('a file that the device can hand to no other app is saved for them', async () => {
  const save = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const share = vi.fn(async () => {});
  const sharing = { canShare: ({ files }: ShareData) => files?.[0]?.type === 'image/png', share };
  const handover = new BrowserFileHandover();
  const file = new File([''], 'a', { type: 'image/png' });
  // With neither `canShare` nor `share` there, even the picture has to be saved.
  vi.stubGlobal('navigator', {});
  await handover.share(file);
  vi.stubGlobal('navigator', sharing);
  await handover.share(new File([''], 'a.zip', { type: 'application/zip' }));
  // One save for the missing share function, one for the archive that `canShare` turns down.
  expect([save.mock.calls.length, share.mock.calls.length]).toEqual([2, 0]);
  await handover.share(file);
  expect([save.mock.calls.length, share.mock.calls]).toEqual([2, [[{ files: [file] }]]]);
  // `restoreAllMocks` puts spies back, but not stubbed globals.
  vi.unstubAllGlobals();
});

test('a received page is lent as mere bytes, a picture as what it is', async () => {
  const typeOf = async (type: string) => {
    // The loan is not released, so the address still works when it is fetched below.
    const { url } = new FileUrls({ read: async () => new File(['x'], 'x', { type }) }).lend('x');
    return (await fetch((await url) ?? '')).headers.get('content-type');
  };
  expect(await typeOf('text/html')).toBe('application/octet-stream');
  expect(await typeOf('image/png')).toBe('image/png');
});

test('a picture is picked after a tap, or none', async () => {
  const picker = new BrowserImagePicker();
  // Nobody has tapped yet, so `pick` fails before it makes an input.
  await expect(picker.pick(false)).rejects.toThrow();

  const choices: [string, string][] = [];
  const choose = vi.spyOn(HTMLInputElement.prototype, 'click');
  const picked: (string | undefined)[] = [];
  // `pick` needs the browser's user activation, so it is called from a button that gets clicked,
  // not by the test itself.
  const screen = await render(
    <button type="button" onClick={() => picker.pick(true).then((file) => picked.push(file?.name))}>
      拍照
    </button>,
  );
  choose.mockImplementationOnce(function (this: HTMLInputElement) {
    choices.push([this.accept, this.capture]);
    // A script cannot construct a `FileList`; a `DataTransfer` supplies one.
    const chosen = new DataTransfer();
    chosen.items.add(new File([''], 'a.jpg'));
    this.files = chosen.files;
    // `pick` sets its handlers before it clicks the input, so an event sent during the click
    // reaches them.
    this.dispatchEvent(new Event('change'));
  });
  await screen.getByRole('button').click();
  choose.mockImplementationOnce(function (this: HTMLInputElement) {
    this.dispatchEvent(new Event('cancel'));
  });
  await screen.getByRole('button').click();
  expect(choices).toEqual([['image/*', 'environment']]);
  expect(picked).toEqual(['a.jpg', undefined]);
});

test('a voice message is recorded, and the microphone let go', async () => {
  const context = new AudioContext();
  // The oscillator's tone comes out as a media stream, so no real microphone is needed.
  const microphone = context.createMediaStreamDestination();
  const tone = context.createOscillator();
  tone.connect(microphone);
  tone.start();
  let allow: (stream: MediaStream) => void = () => {};
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(
    () =>
      new Promise((resolve) => {
        // The request stays open until the test calls `allow`, which lets it choose whether the
        // permission comes before or after `dispose`.
        allow = resolve;
      }),
  );
  const [track] = microphone.stream.getAudioTracks();

  const recorder = new BrowserVoiceRecorder();
  const started = recorder.start();
  allow(microphone.stream);
  await started;
  await new Promise((resolve) => setTimeout(resolve, 300));
  const sound = await recorder.stop();
  recorder.dispose();
  expect(sound.type).toBe('audio/mp4');
  expect(track?.readyState).toBe('ended');
  const player = new Audio(URL.createObjectURL(sound));
  // The duration is NaN until the player has read the sound's metadata, and NaN fails the
  // comparison, so the check is repeated.
  await vi.waitFor(() => expect(player.duration).toBeGreaterThan(0.1));

  // Allowed only after the caller gave up.
  const late = new BrowserVoiceRecorder();
  const lateStart = late.start();
  late.dispose();
  // A new stream, because the track of the first has already ended.
  const { stream } = context.createMediaStreamDestination();
  allow(stream);
  await expect(lateStart).rejects.toThrow();
  // A stream that arrives after `dispose` must be stopped too, or the microphone would stay on
  // with nobody to turn it off.
  expect(stream.getAudioTracks()[0]?.readyState).toBe('ended');
  await context.close();
});
