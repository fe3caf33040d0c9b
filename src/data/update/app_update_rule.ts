import { asMap } from '../../core/wire_json';

/** Reads the document in which the server tells of newer versions. What it says wrongly fails the reading. */

export interface AppUpdateOffer {
  readonly version: string;
  /** The running version may no longer be used. */
  readonly forced: boolean;
  /** Undefined while the package cannot be downloaded. */
  readonly url: string | undefined;
}

type Version = readonly [number, number, number];

const usualMinutes = 60;

export function parse(text: string): Version | undefined {
  const [, major, minor, patch] = /^(\d+)\.(\d+)\.(\d+)$/.exec(text.trim()) ?? [];
  return patch === undefined ? undefined : [Number(major), Number(minor), Number(patch)];
}

/** Negative when `a` is the older version. */
export function compare(a: string, b: string): number {
  const [one, other] = [parse(a), parse(b)];
  if (!one || !other) throw new Error(`版本号不是 X.Y.Z：${a} / ${b}`);
  return one[0] - other[0] || one[1] - other[1] || one[2] - other[2];
}

/** What the member of a running version is offered, if anything. */
export function judge(
  body: unknown,
  { current, server }: { current: string; server: string },
): AppUpdateOffer | undefined {
  const document = asMap(body);
  if (!document) throw new Error('返回体不是对象');
  if (document.shell === undefined || document.shell === null) return undefined;
  const shell = asMap(document.shell);
  if (!shell) throw new Error('shell 不是对象');
  const newest = textOf(shell.version);
  const lowest = textOf(shell.minVersion);
  const forced = lowest !== undefined && compare(current, lowest) < 0;
  const isNewer = newest !== undefined && compare(newest, current) > 0;
  const version = isNewer ? newest : forced ? lowest : undefined;
  if (version === undefined) return undefined;
  return { version, forced, url: resolveUrl(textOf(shell.androidUrl), server) };
}

/** Milliseconds between two checks. */
export function interval(body: unknown): number {
  const minutes = asMap(body)?.checkIntervalMinutes;
  const isGiven = typeof minutes === 'number' && minutes > 0;
  return (isGiven ? Math.round(minutes) : usualMinutes) * 60_000;
}

/** A path is one on our own server; anything but the web is refused. */
function resolveUrl(url: string | undefined, server: string): string | undefined {
  if (url && /^https?:\/\//i.test(url)) return url;
  return url?.startsWith('/') ? server.replace(/\/$/, '') + url : undefined;
}

function textOf(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'string') throw new Error('shell 字段不是字符串');
  return value.trim() || undefined;
}
