/*
 * Sorts shared items into entries, each with a kind and, where it cannot be sent, a block.
 * `entriesOf` comes first; the summary and the reasons are worked out from its result alone.
 * Blocked entries stay in the list, so whoever sends has to filter them out, while the texts shown
 * to the member still count them. Nothing here keeps state or reads a file's content: type, name
 * and size decide.
 */
import type { MessageMedia } from '../../protocol/message';
import { mimeOfName } from '../media/media_capture_gateway';
import type { ShareBatch, ShareFailedItem, ShareFileItem } from './share_batch';

/** What a shared batch becomes when it is sent, and what of it cannot be. */

type ShareEntryKind = 'image' | 'video' | 'file' | 'text' | 'link';
type ShareBlock = 'oversize' | 'unsupported' | 'folder' | 'unreadable';

export interface ShareEntry {
  /** Its place among what was shared. */
  readonly at: number;
  readonly kind: ShareEntryKind;
  /** Why it is not sent; undefined when it is. */
  readonly block?: ShareBlock;
  /** Empty for texts and links. */
  readonly name: string;
  readonly mime?: string;
  readonly size: number;
  /** The text or link, trimmed; empty for files. */
  readonly text: string;
  readonly file?: Blob;
  /** In place of `file`, for what is on the server already. */
  readonly media?: MessageMedia;
}

export type MediaShareEntry = ShareEntry & { readonly file: Blob };

/**
 * Compared with the ending in lower case. The ending alone decides whether a file may go, whatever
 * type it was shared with.
 */
const sendable = new Set(
  (
    'png jpg jpeg gif webp bmp pdf txt md csv zip 7z rar doc docx xls xlsx ppt pptx mp3 wav m4a mp4 mov json yaml ' +
    'yml xml log markdown js ts tsx jsx css scss py java go rs c cpp h hpp sh sql'
  ).split(' '),
);
const kib = 1024;
const mib = 1024 * kib;
const gib = 1024 * mib;
const fileLimit = gib;
/** Larger pictures are sent as files. */
const imageLimit = 50 * mib;
const unknownType = 'application/octet-stream';

/**
 * The order here is the order of the parts in a summary, not that in which things were shared.
 */
const units: readonly (readonly [ShareEntryKind, string])[] = [
  ['image', '张图片'],
  ['video', '个视频'],
  ['file', '个文件'],
  ['text', '段文字'],
  ['link', '个链接'],
];

/** In the order in which they were shared. */
export function entriesOf({ items }: ShareBatch): readonly ShareEntry[] {
  // `flatMap` lets a blank text vanish by returning an empty list. `at` still counts it: with a
  // blank in the middle of three items, the entries have 0 and 2.
  return items.flatMap((item, at) => {
    if (item.kind === 'file') return { at, ...fileEntry(item) };
    if (item.kind === 'failed') return { at, ...failedEntry(item) };
    const text = item.text.trim();
    if (text === '') return [];
    // The whole trimmed text has to be one address without blanks; an address among other words
    // stays a text.
    const isLink = /^https?:\/\/\S+$/i.test(text);
    return { at, kind: isLink ? 'link' : 'text', name: '', size: 0, text } as const;
  });
}

export function summaryOf(entries: readonly ShareEntry[]): string {
  const counts = units.flatMap(([kind, unit]) => {
    const count = entries.filter((entry) => entry.kind === kind).length;
    return count > 0 ? `${count} ${unit}` : [];
  });
  const size = entries.reduce((sum, entry) => sum + (entry.block ? 0 : entry.size), 0);
  // Texts and links weigh 0, so a batch of these alone gets no size at the end.
  return counts.join('、') + (size >= 1 ? ` · ${sizeLabel(size)}` : '');
}

/** One line for each reason why something is not sent. */
export function reasonsOf(entries: readonly ShareEntry[]): readonly string[] {
  // The remark that something is left out makes sense only beside something that is sent, so it is
  // dropped when every entry is blocked.
  const tail = entries.some(({ block }) => !block) ? '，不会发送' : '';
  const line = (block: ShareBlock, text: string, isNamed = true) => {
    const group = entries.filter((entry) => entry.block === block);
    const [first] = group;
    if (!first) return [];
    // A name is shown only if the group has one entry and that entry is named; otherwise the line
    // gives the number of items.
    const who = isNamed && group.length === 1 && first.name ? `「${first.name}」` : undefined;
    return (who ?? `${group.length} 项`) + text + tail;
  };
  return [
    line('oversize', '超过 1 GB 上限'),
    line('unsupported', '的类型不支持发送'),
    line('folder', '是文件夹，不能发送'),
    line('unreadable', '读不到了：来源 App 收回了访问权限', false),
  ].flat();
}

export function sizeLabel(bytes: number): string {
  if (bytes >= gib) return `${(bytes / gib).toFixed(1)} GB`;
  // Rounding alone would show 0 KB for anything under 512 bytes, hence the minimum of 1.
  if (bytes < mib) return `${Math.max(1, Math.round(bytes / kib))} KB`;
  return `${(bytes / mib).toFixed(1).replace(/\.0$/, '')} MB`;
}

export function hostOf(link: string): string {
  return link.replace(/^https?:\/\//i, '').replace(/\/.*$/s, '');
}

function fileEntry({ file, name, mime: sharedAs }: ShareFileItem): Omit<ShareEntry, 'at'> {
  const mime = refined(sharedAs, name);
  const { size } = file;
  const kind = kindOf(mime);
  const tooLarge = size > fileLimit ? 'oversize' : undefined;
  return {
    kind: kind === 'image' && size > imageLimit ? 'file' : kind,
    block: sendable.has(extensionOf(name)) ? tooLarge : 'unsupported',
    name,
    mime,
    size,
    text: '',
    file,
  };
}

function failedEntry({ failKind, name = '' }: ShareFailedItem): Omit<ShareEntry, 'at'> {
  // A folder may be called 'a.png', so its name must not make a picture of it. Without a name
  // there is nothing to tell the kind from either.
  const isFile = failKind === 'folder' || name === '';
  const kind = isFile ? 'file' : kindOf(refined(unknownType, name));
  return { kind, block: failKind, name, size: 0, text: '' };
}

function refined(mime: string, name: string): string {
  // Only the unknown type is replaced by a guess from the name; any other type stays as it was
  // shared, even if the ending contradicts it.
  if (mime !== unknownType) return mime;
  const extension = extensionOf(name);
  if (extension === 'mp4') return 'video/mp4';
  if (extension === 'mov') return 'video/quicktime';
  return mimeOfName(name) ?? mime;
}

function kindOf(mime: string): 'image' | 'video' | 'file' {
  if (mime.startsWith('image/')) return 'image';
  return mime.startsWith('video/') ? 'video' : 'file';
}

function extensionOf(name: string): string {
  // Only the last dot counts: 'a.tar.GZ' gives 'gz'. A name without a dot gives an empty ending,
  // which is not in `sendable`.
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}
