/*
 * Runs the tier against a device held in memory, whose storage, frames, lifecycle and clock are
 * moved by hand. The device itself is handed over as the tier's parts, so a change to one of its
 * fields reaches a tier that is already loaded. Most tests feed frame gaps through `run` and then
 * compare the stored text, which reads tier, stamp, measured, fast, medium, slow.
 */
import { expect, test } from 'vitest';
import { Emitter, ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { KelvoGlassTier } from './kelvo_glass_tier';

const day = 24 * 3600 * 1000;
const start = 100 * day;

class Device {
  readonly storage = new MemoryKeyValueStorage();
  readonly lifecycle = new ValueNotifier<AppLifecycleState>('resumed');
  readonly frames = new Emitter<number>();
  accelerated = true;
  time = start;
  readonly now = () => this.time;

  constructor(record?: string) {
    if (record) this.storage.values.set('kelvo_glass_tier', record);
  }

  get record(): string | undefined {
    return this.storage.values.get('kelvo_glass_tier');
  }

  /** Starts the app, waits until its start no longer counts, and moves things. */
  async run(...frames: [count: number, gap: number][]): Promise<KelvoGlassTier> {
    const tier = await KelvoGlassTier.load(this);
    tier.start();
    // This gap falls into the warm-up: it marks the movement as continuous but must not be
    // counted.
    this.frames.emit(10);
    // Exactly the warm-up time; the tier skips frames only while the clock is below its end, so
    // the next one counts.
    this.time += 3000;
    for (const [count, gap] of frames) for (let i = 0; i < count; i++) this.frames.emit(gap);
    // The tier does not wait for its own write, so the write gets a turn before the record is
    // read.
    await Promise.resolve();
    return tier;
  }
}

// A lowered tier lasts while its age is below 7 days, so at exactly 7 it is dropped. A record with
// one bad field is dropped as a whole.
test.each([
  ['nothing', undefined, 'premium'],
  ['lowered 6 days ago', `standard|${start - 6 * day}|minimal|0|0|0`, 'standard'],
  ['lowered 7 days ago', `standard|${start - 7 * day}|minimal|0|0|0`, 'premium'],
  ['five fields', `standard|${start}|minimal|0|0`, 'premium'],
  ['an unknown level', `ultra|${start}|-|0|0|0`, 'premium'],
  ['a letter in a counter', `standard|${start}|-|0|x|0`, 'premium'],
])('starts with what is stored: %s', async (_, record, quality) => {
  expect((await KelvoGlassTier.load(new Device(record))).startQuality).toBe(quality);
});

// Of 180 frames, 135 must be good enough. 135 fast ones give premium; 134 fast and one of 20 ms,
// which is already medium, give standard; 134 fast and 46 slow give minimal.
test.each<[string, [number, number][], string]>([
  [
    'three in four fast',
    [
      [135, 16],
      [45, 40],
    ],
    'premium',
  ],
  [
    'one of them less',
    [
      [134, 16],
      [1, 20],
      [45, 40],
    ],
    'standard',
  ],
  [
    'and that one slow',
    [
      [134, 16],
      [46, 28.1],
    ],
    'minimal',
  ],
])('measures %s frames', async (_, frames, measured) => {
  const device = new Device();
  await device.run(...frames);
  // A first measurement alone lowers nothing.
  expect(device.record).toBe(`premium|0|${measured}|0|0|0`);
});

test('falls to the better of two poor runs, and never rises within one', async () => {
  // Standard before and minimal now: the better is standard, below the launched premium, so the
  // tier falls and takes a new stamp.
  const poor = new Device('premium|0|standard|0|0|0');
  await poor.run([1, 16], [179, 40]);
  expect(poor.record).toBe(`standard|${start + 3000}|minimal|0|0|0`);

  // Premium measured now cannot lift the launched standard; the old stamp stays, so the week is
  // not prolonged.
  const recovered = new Device(`standard|${start - day}|minimal|0|0|0`);
  await recovered.run([180, 16]);
  expect(recovered.record).toBe(`standard|${start - day}|premium|0|0|0`);
});

test('counts on from the last run, without the first 3 s after a start or a return', async () => {
  const device = new Device('premium|0|-|10|2|1');
  await device.run([5, 16]);
  device.lifecycle.value = 'paused';
  await Promise.resolve();
  expect(device.record).toBe('premium|0|-|15|2|1');

  device.lifecycle.value = 'resumed';
  // One millisecond short of the warm-up, so of the next two frames only the second counts: 15
  // becomes 16.
  device.time += 2999;
  device.frames.emit(16);
  device.time += 1;
  device.frames.emit(16);
  device.lifecycle.value = 'paused';
  await Promise.resolve();
  expect(device.record).toBe('premium|0|-|16|2|1');
});

test('a record that could not be read at the start is never overwritten', async () => {
  const device = new Device('standard|1|minimal|0|0|0');
  const { read } = device.storage;
  device.storage.read = () => Promise.reject(new Error('locked'));
  // The counted frame matters: without something new to save, going to the background would not
  // try to write.
  const tier = await device.run([1, 16]);
  expect(tier.startQuality).toBe('premium');
  device.storage.read = read;
  device.lifecycle.value = 'paused';
  // The write first tries to read again, which takes several turns, so a whole task is awaited.
  await new Promise((resolve) => setTimeout(resolve));
  expect(device.record).toBe('standard|1|minimal|0|0|0');
  expect(device.frames.hasListeners).toBe(false);
});

test('without acceleration glass stays plain and nothing is watched', async () => {
  const device = new Device();
  device.accelerated = false;
  // More than the 180 frames that would otherwise bring a judgement and a write.
  const tier = await device.run([200, 16]);
  expect([tier.startQuality, device.record]).toEqual(['minimal', undefined]);
});
