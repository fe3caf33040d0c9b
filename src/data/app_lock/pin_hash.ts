const rounds = 600_000;
const scheme = 'pbkdf2-sha256';

/** Made slowly, because there are only ten thousand PINs to try. It names how it was made. */
export async function hashPin(pin: string, salt: string): Promise<string> {
  return `${scheme}$${rounds}$${await stretched(pin, salt, rounds)}`;
}

export async function isPinOf(hash: string, pin: string, salt: string): Promise<boolean> {
  // The record that stands in for an unreadable one has neither: no PIN opens it.
  if (!hash || !salt) return false;
  const [, madeWith, digits] = hash.split('$');
  if (!isOldHash(hash)) return sameText(await stretched(pin, salt, Number(madeWith)), digits ?? '');
  return sameText(await signed(pin, salt), hash);
}

/** Hashes of the first kind are quickly made, and so quickly guessed. They are still read. */
export function isOldHash(hash: string): boolean {
  return !hash.startsWith(`${scheme}$`);
}

async function stretched(pin: string, salt: string, iterations: number): Promise<string> {
  const key = await crypto.subtle.importKey('raw', utf8(pin), 'PBKDF2', false, ['deriveBits']);
  const way = { name: 'PBKDF2', hash: 'SHA-256', salt: utf8(salt), iterations };
  return hex(await crypto.subtle.deriveBits(way, key, 256));
}

async function signed(pin: string, salt: string): Promise<string> {
  const way = { name: 'HMAC', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('raw', utf8(salt), way, false, ['sign']);
  return hex(await crypto.subtle.sign('HMAC', key, utf8(pin)));
}

/** Looks at every place, whatever the first difference is. */
function sameText(a: string, b: string): boolean {
  if (a.length !== b.length) return false;
  let difference = 0;
  for (let i = 0; i < a.length; i++) difference |= a.charCodeAt(i) ^ b.charCodeAt(i);
  return difference === 0;
}

function utf8(text: string) {
  return new TextEncoder().encode(text);
}

function hex(bytes: ArrayBuffer): string {
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
