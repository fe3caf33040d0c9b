const initialState = [
  0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19,
];
const roundConstants = wordsOf([
  0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
  0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
  0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
  0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
  0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
  0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
  0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
  0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2,
]);

/** SHA-256 over bytes that arrive piece by piece; WebCrypto wants them all at once. */
export class Sha256 {
  readonly #state = wordsOf(initialState);
  readonly #schedule = new DataView(new ArrayBuffer(256));
  /** What does not fill a block yet. */
  readonly #rest = new Uint8Array(64);
  #length = 0;

  update(bytes: Uint8Array): this {
    const filled = this.#length % 64;
    this.#length += bytes.length;
    let at = 0;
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
    const bits = this.#length * 8;
    const filled = this.#length % 64;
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
    const block = new DataView(bytes.buffer, bytes.byteOffset + at, 64);
    for (let i = 0; i < 64; i += 4) schedule.setInt32(i, block.getInt32(i));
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

function wordsOf(values: readonly number[]): DataView<ArrayBuffer> {
  const words = new DataView(new ArrayBuffer(values.length * 4));
  for (const [index, value] of values.entries()) words.setUint32(index * 4, value);
  return words;
}

function turn(word: number, by: number): number {
  return (word >>> by) | (word << (32 - by));
}
