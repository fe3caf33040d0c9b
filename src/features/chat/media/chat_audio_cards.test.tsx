/*
 * Mounts voice and music cards in a browser and checks what they show of width, progress, waiting,
 * failure, titles and lyrics. The media addresses end in a length in seconds, which a fake cache
 * turns into a generated silent sound. An address without a number counts as absent from the
 * device, and its download stays pending until the test settles it through `fetched`.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { CacheFetchResult } from '../../../data/media/attachment_cache';
import type { MessageMedia } from '../../../protocol/message';
import '../../../widgets/theme.css';
import { ChatPageContext, type ChatPageSeam } from '../chat_page_seam';
import { messageVm } from '../rows/sample_rows';
import { ChatAudioStrip } from './chat_audio_strip';
import { ChatMusicCard } from './chat_music_card';

const hint = vi.fn();
let fetched: (result: CacheFetchResult) => void;

/** The attachments are silent files on the device, as long as their addresses end with; others come by `fetched`. */
async function show(kind: 'sound' | 'music', media: readonly Partial<MessageMedia>[]) {
  const View = kind === 'sound' ? ChatAudioStrip : ChatMusicCard;
  // `/uploads/12.4` gives 12.4; `/uploads/none` has no digits at its end and gives 0, which
  // `localPathOf` turns into undefined.
  const secondsOf = (url: string) => Number(/[\d.]+$/.exec(url)?.[0] ?? 0);
  const cache = {
    changesOf: () => ({ listen: () => () => {} }),
    ensureQueried: () => {},
    localPathOf: (url: string) => (secondsOf(url) ? url : undefined),
    lookAgain: async () => {},
    download: () => new Promise((resolve) => (fetched = resolve)),
    // Each loan gets an address of its own, so the one who measures can give it back while a
    // player still reads from another.
    lend: (url: string) => {
      const address = URL.createObjectURL(silence(secondsOf(url)));
      const release = () => URL.revokeObjectURL(address);
      return { url: Promise.resolve(address), readyUrl: address, release };
    },
  };
  const container = new ProviderContainer([
    override(DataProviders.authBootstrap, undefined),
    override<unknown>(DataProviders.attachmentCache, cache),
  ]);
  return render(
    <ContainerContext value={container}>
      <ChatPageContext value={{ hint } as unknown as ChatPageSeam}>
        {media.map((one) => (
          <View
            key={one.url ?? one.name}
            vm={messageVm({ msgType: 'file', media: one as MessageMedia })}
          />
        ))}
      </ChatPageContext>
    </ContainerContext>,
  );
}

/** A WAV file of 8000 samples a second, each a byte. */
function silence(seconds: number): Blob {
  const samples = new Uint8Array(seconds * 8000).fill(128);
  const { length } = samples;
  const [riff, wave, format, data] = [0x46464952, 0x45564157, 0x20746d66, 0x61746164];
  // 16 is the size of the format block. The two hexadecimal numbers each pack two 16-bit fields,
  // low half first: PCM with one channel, then one byte a frame with 8 bits a sample.
  const sound = [16, 0x10001, 8000, 8000, 0x80001];
  // Eleven words of 4 bytes make the 44-byte header; the size after the first tag leaves out the
  // first 8 bytes, hence 36 + length.
  const head = new Uint32Array([riff, 36 + length, wave, format, ...sound, data, length]);
  return new Blob([head, samples], { type: 'audio/wav' });
}

// The width is 120 plus 4 for each rounded second: 12.4 gives 168, 0.3 counts as 1 second, and 40
// would give 280 but stops at 232.
test('a voice message is as wide as it is long, within limits', async () => {
  const screen = await show(
    'sound',
    ['none', '0.3', '12.4', '40'].map((length) => ({ url: `/uploads/${length}` })),
  );
  // From the last to be measured to the one that is not on the device.
  for (const [name, width] of [
    ['语音 40 秒', 232],
    ['语音 12 秒', 168],
    ['语音 1 秒', 124],
    ['语音', 120],
  ] as const) {
    const strip = await screen.getByRole('button', { name, exact: true }).findElement();
    expect(strip.clientWidth).toBe(width);
  }
});

test('a voice message plays to its end and stands at its start again', async () => {
  const screen = await show('sound', [{ url: '/uploads/1.4' }]);
  const strip = screen.getByRole('button', { name: '语音 1 秒' });
  const [, waveform] = (await strip.findElement()).children;
  if (!waveform) throw new Error('there is no waveform');
  const played: number[] = [];
  // React writes the style only when a count changes, so the first entry is already above 0, and a
  // 0 at the end means that the sound went back to its start.
  new MutationObserver(() => {
    played.push(Number(getComputedStyle(waveform).getPropertyValue('--played')));
  }).observe(waveform, { attributeFilter: ['style'] });
  await userEvent.click(strip);
  await expect.poll(() => played.at(-1), { timeout: 8000 }).toBe(0);
  expect(played.length).toBeGreaterThan(1);
  // `sort` compares as text, which works here because a strip this short has 4 bars, so no count
  // has two digits.
  expect(played.slice(0, -1)).toEqual(played.slice(0, -1).sort());
  await expect.element(strip).not.toHaveAttribute('data-playing');
});

test.each([
  ['sound', '语音'],
  ['music', '音乐'],
] as const)(
  '%s that takes its time to come shows it, and says when it does not',
  async (kind, name) => {
    const screen = await show(kind, [{ url: '/uploads/none' }]);
    const button = screen.getByRole('button');
    await userEvent.click(button);
    await expect.element(button).toHaveAttribute('aria-busy', 'true');
    // A failure with the code `disk` or `internal` would let the card go on to play from the
    // server; this one makes it give up.
    fetched({ ok: false, message: '网络异常，下载中断', code: 'network' });
    await expect.element(button).toHaveAttribute('aria-busy', 'false');
    expect(hint).toHaveBeenLastCalledWith(`${name}播放失败`);
  },
);

test('music shows its title, and long lyrics only on demand', async () => {
  const song = (name: string, lyrics: string, role = 'music') => ({
    name,
    mediaMeta: { role, lyrics },
  });
  const screen = await show('music', [
    song('a.b.mp3', '一\n二'),
    song('.hidden', ' \n ', 'instrumental'),
    song('', '一\n二\n三\n四'),
  ]);
  // Only the last extension goes, a name whose only dot comes first stays whole, and an empty name
  // gets a general title.
  for (const title of ['a.b', '.hidden', '音频']) {
    await expect.element(screen.getByText(title, { exact: true })).toBeVisible();
  }
  expect(screen.getByText('AI 生成音乐 · 含歌词').all()).toHaveLength(2);
  const toggles = screen.getByRole('button', { name: /歌词/ });
  expect(toggles.all()).toHaveLength(1);
  const lyrics = await screen.getByText(/四/).findElement();
  // Four lines take 88 once unfolded, 22 each, so 66 is the height of three.
  expect(lyrics.clientHeight).toBe(66);
  await userEvent.click(toggles);
  await expect.element(toggles).toHaveTextContent('收起歌词');
  expect(lyrics.clientHeight).toBe(88);
});
