import { asFileName } from '../../core/file_name';
import { asInt, asMap, asText, type JsonMap } from '../../core/wire_json';

/** What other apps have shared in one go. */
export interface ShareBatch {
  /** Its folder among the app's files, which tells it apart from others. */
  readonly dir: string;
  /** In epoch milliseconds. */
  readonly createdAt: number;
  readonly items: readonly ShareItem[];
}

export type ShareItem = ShareTextItem | ShareFileItem | ShareFailedItem;

interface ShareTextItem {
  readonly kind: 'text';
  readonly text: string;
}

export interface ShareFileItem {
  readonly kind: 'file';
  readonly file: Blob;
  readonly name: string;
  readonly mime: string;
}

/** Something that could not be taken over from the other app. */
export interface ShareFailedItem {
  readonly kind: 'failed';
  readonly failKind: ShareFailKind;
  readonly reason: string;
  readonly name?: string;
}

const failKinds = ['unreadable', 'folder', 'unsupported'] as const;
type ShareFailKind = (typeof failKinds)[number];

/** Gives the file at a path within the batch; undefined when it is not there. */
type ReadFile = (path: string) => Promise<Blob | undefined>;

/** Undefined for what is no manifest. A bad item costs only itself. */
export async function parseManifest(
  dir: string,
  text: string,
  readFile: ReadFile,
): Promise<ShareBatch | undefined> {
  const manifest = manifestOf(text);
  if (!manifest) return undefined;
  const items = await Promise.all(manifest.items.map((item) => readItem(asMap(item), readFile)));
  return { dir, createdAt: asInt(manifest.createdAt) ?? 0, items };
}

/** The files that a manifest names, without those outside their folder. */
export function pathsOf(text: string): readonly string[] {
  const items = manifestOf(text)?.items ?? [];
  return items.flatMap((value) => {
    const item = asMap(value);
    return item?.kind === 'file' ? (pathOf(item) ?? []) : [];
  });
}

function manifestOf(text: string): { createdAt: unknown; items: unknown[] } | undefined {
  try {
    const { createdAt, items } = asMap(JSON.parse(text)) ?? {};
    return Array.isArray(items) ? { createdAt, items } : undefined;
  } catch {
    return undefined;
  }
}

async function readItem(item: JsonMap | undefined, readFile: ReadFile): Promise<ShareItem> {
  if (!item) return failed('清单项格式不对');
  const name = asFileName(item.name);
  const { kind } = item;
  if (kind === 'text') {
    // Forms that a browser posts have the line breaks of old.
    const text = asText(item.text)?.replace(/\r\n?/g, '\n');
    return text === undefined ? failed('文字内容缺失') : { kind, text };
  }
  if (kind === 'file') {
    const path = pathOf(item);
    if (path === undefined) return failed('清单里的文件路径不合法', name);
    const file = await readFile(path);
    if (!file) return failed('读取失败', name);
    const ownName = path.slice(path.lastIndexOf('/') + 1);
    const mime = asText(item.mime) || 'application/octet-stream';
    return { kind, file, name: name ?? ownName, mime };
  }
  if (kind === 'failed') {
    const failKind = failKinds.find((known) => known === item.failKind) ?? 'unreadable';
    return { kind, failKind, reason: asText(item.reason) ?? '读取失败', name };
  }
  return failed(`不认识的分享项类型：${kind}`, name);
}

function pathOf({ path: value }: JsonMap): string | undefined {
  const path = asText(value);
  const leadsOut = !path || path.startsWith('/') || path.split('/').includes('..');
  return leadsOut ? undefined : path;
}

function failed(reason: string, name?: string): ShareFailedItem {
  return { kind: 'failed', failKind: 'unreadable', reason, name };
}
