import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import type { CacheFetchResult } from '../../../data/media/attachment_cache';
import { ChatAudioCard } from './chat_audio_card';
import { ChatAudioDurations } from './chat_audio_durations';
import { ChatAudioFocus } from './chat_audio_focus';
import type { ChatAudioPlayback, ChatAudioPlayer } from './chat_audio_player';

const sound = { url: '/uploads/voices/a.wav', fileName: 'a.wav' };

/** Plays whatever has an address, unless that is of a file that is broken. */
class TestPlayer implements ChatAudioPlayer {
  readonly playback = new Emitter<ChatAudioPlayback>();
  readonly log: string[] = [];
  isLoaded = false;
  /** Keeps a source from opening until it is called. */
  open = () => {};

  constructor(readonly waits = false) {}

  async load(address: string) {
    this.log.push(address);
    this.isLoaded = false;
    if (this.waits) await new Promise<void>((resolve) => (this.open = resolve));
    if (address.includes('broken')) throw new Error('no sound');
    this.isLoaded = true;
    return 12_400;
  }

  async play() {
    this.log.push('play');
    this.tell({ playing: true });
  }

  pause() {
    this.log.push('pause');
    this.tell({ playing: false });
  }

  seekToStart() {
    this.log.push('start');
  }

  dispose() {
    this.log.push('end');
  }

  tell(news: Partial<ChatAudioPlayback>) {
    this.playback.emit({ playing: true, position: 0, completed: false, ...news });
  }
}

function device({ waits = false } = {}) {
  const changes = new Emitter();
  const files = new Map<string, string>();
  const players: TestPlayer[] = [];
  const createPlayer = () => {
    const player = new TestPlayer(waits);
    players.push(player);
    return player;
  };
  const loans = { open: 0 };
  const cache = {
    changesOf: () => changes,
    ensureQueried: vi.fn(),
    localPathOf: (url: string) => files.get(url),
    lend: (url: string) => {
      const path = files.get(url);
      if (path === undefined) return undefined;
      loans.open++;
      return { url: Promise.resolve(path), readyUrl: path, release: () => void loans.open-- };
    },
    download: vi.fn(async (url: string): Promise<CacheFetchResult> => {
      files.set(url, `file:${url}`);
      return { ok: true };
    }),
    signedRemoteUrl: (url: string) => `server:${url}`,
  };
  const focus = new ChatAudioFocus();
  const durations = new ChatAudioDurations(createPlayer);
  return {
    cache,
    players,
    loans,
    arrive: (url: string, path = `file:${url}`) => {
      files.set(url, path);
      changes.emit();
    },
    card: (url = sound.url) => {
      const card = new ChatAudioCard({
        cache,
        durations,
        focus,
        createPlayer,
        sound: { ...sound, url },
      });
      card.show({ ...sound, url });
      return card;
    },
  };
}

test('one that begins to play silences the other, which goes on from there', async () => {
  const { card, players } = device();
  const [first, second] = [card('/uploads/a'), card('/uploads/b')];
  await first.toggle();
  players[0]?.tell({ position: 3000 });
  await second.toggle();
  expect([first.playing.value, second.playing.value]).toEqual([false, true]);
  await first.toggle();
  expect([first.playing.value, second.playing.value]).toEqual([true, false]);
  expect(players[0]?.log).toEqual(['file:/uploads/a', 'play', 'pause', 'play']);

  // One that is gone is not paused any more.
  first.dispose();
  await second.toggle();
  expect(players[0]?.log.slice(-2)).toEqual(['play', 'end']);
});

test('of two that open slowly, the one that was tapped last plays', async () => {
  const { card, players } = device({ waits: true });
  const [first, second] = [card('/uploads/a'), card('/uploads/b')];
  const starts = [first.toggle(), second.toggle()];
  await vi.waitFor(() => expect(players.map(({ log }) => log.length)).toEqual([2, 1]));
  players[1]?.open();
  players[0]?.open();
  await Promise.all(starts);
  expect([first.playing.value, second.playing.value]).toEqual([false, true]);
});

test('it loads until it sounds, from the device alone; nobody waits for one that gave way', async () => {
  const { card, cache, players } = device();
  let arrive = (_: CacheFetchResult) => {};
  cache.download.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const voice = card();
  const starting = voice.toggle();
  expect(voice.loading.value).toBe(true);
  await card('/uploads/b').toggle();
  expect(voice.loading.value).toBe(false);
  arrive({ ok: false, message: '网络异常，下载中断', code: 'network' });
  // The member hears another one by now.
  expect(await starting).toBe(true);

  cache.download.mockResolvedValueOnce({ ok: false, message: '附件不存在', code: 'notFound' });
  expect(await voice.toggle()).toBe(false);
  expect([voice.loading.value, voice.playing.value]).toEqual([false, false]);
  expect(await voice.toggle()).toBe(true);
  expect([voice.loading.value, voice.playing.value]).toEqual([false, true]);
  expect(players[0]?.log).toEqual(['pause', `file:${sound.url}`, 'play']);
});

test('what a full device cannot keep plays from the server, until the file is here after all', async () => {
  const { card, players, cache, arrive, loans } = device();
  cache.download.mockResolvedValueOnce({ ok: false, message: '本地磁盘写入失败', code: 'disk' });
  const voice = card();
  await voice.toggle();
  expect(voice.duration.value).toBe(12_400);
  const [player] = players;
  player?.tell({ position: 5000 });
  await voice.toggle();
  arrive(sound.url);
  player?.tell({ playing: false, position: 5000 });
  await voice.toggle();
  player?.tell({ playing: false, position: 12_400, completed: true });
  expect([voice.playing.value, voice.position.value]).toEqual([false, 0]);
  await voice.toggle();
  const [remote, local] = [`server:${sound.url}`, `file:${sound.url}`];
  expect(player?.log.filter((entry) => entry !== 'pause')).toEqual([
    remote,
    'play',
    'play',
    'start',
    local,
    'play',
  ]);
  voice.dispose();
  expect(loans.open).toBe(0);
});

test('what cannot be played stays silent, and the next tap tries again', async () => {
  const { card, players, arrive } = device();
  arrive('/uploads/a', 'broken');
  const voice = card('/uploads/a');
  expect(await voice.toggle()).toBe(false);
  expect(voice.playing.value).toBe(false);
  arrive('/uploads/a', 'whole');
  await voice.toggle();
  expect(voice.playing.value).toBe(true);
  expect(players.map(({ log }) => log)).toContainEqual(['broken', 'whole', 'play']);
});

test('a card that goes while its sound is being opened never plays it', async () => {
  const { card, players } = device({ waits: true });
  const voice = card();
  const starting = voice.toggle();
  await voice.toggle();
  await vi.waitFor(() => expect(players[0]?.log).toHaveLength(1));
  voice.dispose();
  players[0]?.open();
  await starting;
  expect(players[0]?.log).toEqual([`file:${sound.url}`, 'end']);
});

test('files on the device are measured one after another, and each once', async () => {
  const { card, players, arrive, loans } = device({ waits: true });
  arrive('/uploads/a');
  arrive('/uploads/b');
  const cards = [card('/uploads/a'), card('/uploads/a'), card('/uploads/b'), card('/uploads/c')];
  await vi.waitFor(() => expect(players[0]?.log).toHaveLength(1));
  expect(players).toHaveLength(1);
  players[0]?.open();
  await vi.waitFor(() => expect(players[1]?.log).toEqual(['file:/uploads/b']));
  expect(players[0]?.log).toEqual(['file:/uploads/a', 'end']);
  players[1]?.open();
  await vi.waitFor(() => expect(cards[2]?.duration.value).toBe(12_400));
  expect(cards.map(({ duration }) => duration.value)).toEqual([12_400, 12_400, 12_400, undefined]);
  expect(card('/uploads/a').duration.value).toBe(12_400);
  expect([players.length, loans.open]).toEqual([2, 0]);
});
