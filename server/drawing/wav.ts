/*
 * Builds 16 kHz mono WAV clips in memory, one kind like muffled speech and one like a bell tune.
 * Both generators seed a Random, fill a Float32Array with sums of sine waves and hand it to
 * encodeWav, which clamps the samples and writes header and data. wavSize gives the byte length
 * from the duration alone and agrees with the files because it rounds the sample count as they do.
 */
import { Random } from '../core/random';

const RATE = 16_000;

/** Packs samples from -1 to 1 into a WAV file of one 16-bit channel. */
function encodeWav(samples: Float32Array): Buffer {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0, 'latin1');
  // RIFF counts what follows its first eight bytes, hence 36 rather than 44.
  file.writeUInt32LE(36 + samples.length * 2, 4);
  file.write('WAVEfmt ', 8, 'latin1');
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36, 'latin1');
  file.writeUInt32LE(samples.length * 2, 40);
  for (const [index, sample] of samples.entries()) {
    // Overlapping notes can add up past 1, and writeInt16LE throws outside its range. After
    // clamping, 1 becomes 32000, below the limit of 32767.
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 32_000), 44 + index * 2);
  }
  return file;
}

/**
 * Half a second is 8000 samples, so 16044 bytes.
 */
export const wavSize = (seconds: number) => 44 + Math.round(seconds * RATE) * 2;

/** Something that sounds like a person mumbling: syllables of changing pitch with short breaths. */
export function speakWav(seed: string, seconds: number): Buffer {
  const random = new Random(`voice ${seed}`);
  const samples = new Float32Array(Math.round(seconds * RATE));
  const pitch = random.between(110, 220);
  let phase = 0;
  for (let start = 0; start < samples.length; ) {
    const length = Math.round(RATE * (0.12 + random.next() * 0.16));
    const silent = random.chance(0.15);
    const tone = pitch * (0.85 + random.next() * 0.35);
    const vowel = random.between(2, 6);
    const end = Math.min(start + length, samples.length);
    for (let index = start; index < end; index++) {
      const share = (index - start) / length;
      // The phase runs on across syllables, so a new pitch bends the wave without a jump.
      phase += (tone * (1 - share * 0.12) * 2 * Math.PI) / RATE;
      const voice = Math.sin(phase) + Math.sin(phase * vowel) * 0.5 + Math.sin(phase * 2) * 0.3;
      samples[index] = silent ? 0 : voice * Math.sin(share * Math.PI) ** 0.6 * 0.3;
    }
    start = end;
  }
  return encodeWav(samples);
}

/** A little tune on a soft bell over slow chords. */
export function playWav(seed: string, seconds: number): Buffer {
  const random = new Random(`tune ${seed}`);
  const samples = new Float32Array(Math.round(seconds * RATE));
  const root = 196 * 2 ** (random.between(0, 7) / 12);
  const scale = [0, 2, 4, 7, 9, 12, 14, 16];
  const beat = 0.3;
  const strike = (at: number, semitones: number, length: number, loudness: number) => {
    const step = (root * 2 ** (semitones / 12) * 2 * Math.PI) / RATE;
    const first = Math.round(at * RATE);
    const last = Math.min(samples.length, first + Math.round(length * RATE));
    for (let index = first; index < last; index++) {
      const age = (index - first) / RATE;
      const tone = Math.sin((index - first) * step) + Math.sin((index - first) * step * 2) * 0.25;
      // Added, not assigned, because a note still rings when the next begins.
      samples[index] = (samples[index] ?? 0) + tone * loudness * Math.exp(-age * 3);
    }
  };
  for (let at = 0; at < seconds; at += beat) {
    if (random.chance(0.8)) strike(at, random.pick(scale) + 12, 1.2, 0.22);
    // Every eighth beat, 2.4 seconds apart. Rounding absorbs the error that builds up from adding
    // 0.3.
    if (Math.round(at / beat) % 8 === 0) {
      for (const note of random.pick([
        [0, 4, 7],
        [-3, 0, 4],
        [-7, -3, 0],
        [-5, -1, 2],
      ])) {
        strike(at, note, 2.6, 0.14);
      }
    }
  }
  return encodeWav(samples);
}
