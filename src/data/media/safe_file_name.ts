import { hashKey } from './attachment_key';

const longestName = 200;
const longestExtension = 50;

/** The name under which a received file is kept: one that is safe as a part of a path. */
export function sanitizeFileName(name: string, key: string): string {
  const safe = withoutControls(name.replace(/[/\\]/g, '_'))
    .replaceAll('..', '_')
    .trim()
    .replace(/^\.+/, '_');
  if (safe === '') return nameOfKey(key);
  if (sizeOf(safe) <= longestName) return safe;
  const extension = extensionOf(safe);
  const kept = sizeOf(extension) <= longestExtension ? extension : '';
  const stem = safe.slice(0, safe.length - kept.length);
  return cut(stem, longestName - sizeOf(kept)) + kept;
}

function nameOfKey(key: string): string {
  const extension = extensionOf(key.slice(key.lastIndexOf('/') + 1));
  const isPlain = /^\.[A-Za-z0-9]{1,10}$/.test(extension);
  return hashKey(key).slice(0, 16) + (isPlain ? extension.toLowerCase() : '');
}

function withoutControls(text: string): string {
  return Array.from(text)
    .filter((character) => character >= ' ' && character !== '\x7f')
    .join('');
}

function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot) : '';
}

function sizeOf(text: string): number {
  return new TextEncoder().encode(text).length;
}

/** The beginning of the text that fits into so many bytes, in whole characters. */
function cut(text: string, bytes: number): string {
  return text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(bytes)).read);
}
