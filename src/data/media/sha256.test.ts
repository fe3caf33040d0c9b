import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { Sha256 } from './sha256';

// Lengths around the ends of a block and of its padding, fed in pieces of every size.
test.each([0, 1, 55, 56, 63, 64, 65, 119, 120, 128, 1000])('the digest of %d bytes', (length) => {
  const bytes = Uint8Array.from({ length }, (_, i) => i * 7);
  const expected = createHash('sha256').update(bytes).digest('hex');
  for (const step of [1, 3, 64, 100, 1000]) {
    const hash = new Sha256();
    for (let at = 0; at < length; at += step) hash.update(bytes.subarray(at, at + step));
    expect(hash.digest()).toBe(expected);
  }
});
