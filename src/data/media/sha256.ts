/** By definition, the constants are what the roots of the first primes have behind the point. */
const primes: number[] = [];
// A number joins when no prime found so far divides it: 2 meets an empty list and enters, 4 fails
// on 2. There are 64, one for each round.
for (let n = 2; primes.length < 64; n++) if (primes.every((prime) => n % prime)) primes.push(n);
/**
 * The fraction is scaled to 32 bits, and writing it as a word cuts off the rest: the root of 2
 * gives 0x6a09e667.
 */
const behindPoint = (root: number) => (root % 1) * 2 ** 32;
const initialState = primes.slice(0, 8).map((prime) => behindPoint(Math.sqrt(prime)));
const roundConstants = wordsOf(primes.map((prime) => behindPoint(Math.cbrt(prime))));

/** SHA-256 over bytes that arrive piece by piece; WebCrypto wants them all at once. */
export class Sha256 {
  /**
   * Each instance needs its own copy, since `#mix` writes into it.
   */
  readonly #state = wordsOf(initialState);
  readonly #schedule = new DataView(new ArrayBuffer(256));
  /** What does not fill a block yet. */
  readonly #rest = new Uint8Array(64);
  /**
   * Counts all bytes so far; its remainder by 64 is how many bytes of `#rest` are valid.
   */
  #length = 0;

  update(bytes: Uint8Array): this {
    const filled = this.#length % 64;
    this.#length += bytes.length;
    let at = 0;
    // Older bytes go first: with 60 held and 10 arriving, 4 complete the block and the other 6
    // start the next.
    if (filled > 0) {
      at = Math.min(64 - filled, bytes.length);
      this.#rest.set(bytes.subarray(0, at), filled);
      if (filled + at < 64) return this;
      this.#mix(this.#rest, 0);
    }
    for (; at + 64 <= bytes.length; at += 64) this.#mix(bytes, at);
    this.#rest.set(bytes.subarray(at));
    return this;
  }

  /** The digest in lower-case hexadecimal; nothing can be added after it. */
  digest(): string {
    // Taken before the padding goes through `update`, which raises the length.
    const bits = this.#length * 8;
    const filled = this.#length % 64;
    // The mark and the length need 9 bytes: 55 held bytes leave just enough, 56 take a further
    // block.
    const ending = new Uint8Array((filled < 56 ? 64 : 128) - filled);
    ending[0] = 0x80;
    const view = new DataView(ending.buffer);
    view.setUint32(ending.length - 8, bits / 2 ** 32);
    view.setUint32(ending.length - 4, bits);
    this.update(ending);
    const digest = Array.from(new Uint8Array(this.#state.buffer));
    return digest.map((byte) => byte.toString(16).padStart(2, '0')).join('');
  }

  #mix(bytes: Uint8Array, at: number): void {
    const state = this.#state;
    const schedule = this.#schedule;
    // The offset matters because the bytes may be a view into a larger buffer.
    const block = new DataView(bytes.buffer, bytes.byteOffset + at, 64);
    for (let i = 0; i < 64; i += 4) schedule.setInt32(i, block.getInt32(i));
    // Offsets are in bytes, so `i - 60` is 15 words back.
    for (let i = 64; i < 256; i += 4) {
      const w15 = schedule.getInt32(i - 60);
      const w2 = schedule.getInt32(i - 8);
      const s0 = turn(w15, 7) ^ turn(w15, 18) ^ (w15 >>> 3);
      const s1 = turn(w2, 17) ^ turn(w2, 19) ^ (w2 >>> 10);
      schedule.setInt32(i, schedule.getInt32(i - 64) + s0 + schedule.getInt32(i - 28) + s1);
    }

    let a = state.getInt32(0);
    let b = state.getInt32(4);
    let c = state.getInt32(8);
    let d = state.getInt32(12);
    let e = state.getInt32(16);
    let f = state.getInt32(20);
    let g = state.getInt32(24);
    let h = state.getInt32(28);
    for (let i = 0; i < 256; i += 4) {
      const s1 = turn(e, 6) ^ turn(e, 11) ^ turn(e, 25);
      const choice = (e & f) ^ (~e & g);
      // The sum may pass 32 bits; `| 0` wraps it, as the algorithm's addition requires.
      const t1 = (h + s1 + choice + roundConstants.getInt32(i) + schedule.getInt32(i)) | 0;
      const s0 = turn(a, 2) ^ turn(a, 13) ^ turn(a, 22);
      const majority = (a & b) ^ (a & c) ^ (b & c);
      h = g;
      g = f;
      f = e;
      e = (d + t1) | 0;
      d = c;
      c = b;
      b = a;
      a = (t1 + s0 + majority) | 0;
    }
    // The block's result is added to the state from before it, modulo 2 ** 32.
    state.setInt32(0, state.getInt32(0) + a);
    state.setInt32(4, state.getInt32(4) + b);
    state.setInt32(8, state.getInt32(8) + c);
    state.setInt32(12, state.getInt32(12) + d);
    state.setInt32(16, state.getInt32(16) + e);
    state.setInt32(20, state.getInt32(20) + f);
    state.setInt32(24, state.getInt32(24) + g);
    state.setInt32(28, state.getInt32(28) + h);
  }
}

/**
 * Words are stored with the high byte first, so `digest` can read the state's bytes in order.
 */
function wordsOf(values: readonly number[]): DataView<ArrayBuffer> {
  const words = new DataView(new ArrayBuffer(values.length * 4));
  for (const [index, value] of values.entries()) words.setUint32(index * 4, value);
  return words;
}

/**
 * Rotates to the right: bits that drop out below return at the top, so 1 turned by 7 is 2 ** 25.
 */
function turn(word: number, by: number): number {
  return (word >>> by) | (word << (32 - by));
}
