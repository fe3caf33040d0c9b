import { type Message, MessageReplyTo } from '../../protocol/message';

const previewLength = 40;

/** The short text that stands for a message in a reply to it. */
export function replyPreviewOf({ msgType, media, text }: Message): string {
  if (msgType === 'image') return '[图片]';
  if (msgType === 'file') return `[文件] ${media?.name ?? ''}`.trim();
  // No character takes more than two units, so that long texts need not be walked whole.
  return [...text.slice(0, 2 * previewLength)].slice(0, previewLength).join('');
}

export function replySnapshotOf(quoted: Message): MessageReplyTo {
  const { id, senderName, msgType } = quoted;
  return MessageReplyTo.of({ id, senderName, msgType, preview: replyPreviewOf(quoted) });
}
