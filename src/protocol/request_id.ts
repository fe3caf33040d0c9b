const alphabet = '0123456789abcdefghijklmnopqrstuvwxyz';

/** Who made the id: session commands, the work observer, memory commands, sent messages. */
export type RequestIdPrefix = 'chat-' | 'cw-' | 'mm-' | 'c-';

/** A fresh id such as "c-1700000000000-4k2z9a"; `random` gives numbers from 0 to below 1. */
export function requestId(prefix: RequestIdPrefix, now: number, random: () => number): string {
  const tail = Array.from({ length: 6 }, () => alphabet[Math.floor(random() * alphabet.length)]);
  return `${prefix}${now}-${tail.join('')}`;
}
