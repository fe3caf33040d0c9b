import { Sha256 } from './sha256';

/**
 * The name of an attachment in the cache: its decoded path on the server, whichever host and query
 * its address has. Undefined for an address that is not one of an uploaded file.
 */
export function deriveCacheKey(url: string): string | undefined {
  const address = url.trim();
  const local = withoutOrigin(address);
  if (local !== address && !isUrl(address)) return undefined;
  const [path = ''] = local.split(/[?#]/, 1);
  const key = decode(path);
  return key !== undefined && isAttachmentPath(key) ? key : undefined;
}

/** Cut as text, because a parsed address has its ".." resolved. */
export function withoutOrigin(url: string): string {
  return url.trim().replace(/^https?:\/\/[^/?#]*/i, '');
}

export function isAttachmentPath(path: string): boolean {
  const segments = path.split('/');
  return path.startsWith('/uploads/') && !segments.includes('..') && segments.at(-1) !== '';
}

export function hashKey(key: string): string {
  return new Sha256().update(new TextEncoder().encode(key)).digest();
}

function isUrl(text: string): boolean {
  try {
    return Boolean(new URL(text));
  } catch {
    return false;
  }
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}
