import { stripMarkdown } from '../../../core/strip_markdown';
import { asInt, asMap, asMapList, asText } from '../../../core/wire_json';
import type { ChannelSummary } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';

/** The second line of a row. */
export interface ChatRowPreview {
  readonly preview: string;
  readonly previewPrefix?: string;
  readonly thinking?: boolean;
  readonly busyElsewhere?: boolean;
  readonly failedId?: string;
}

const longest = 40;

export function draftPreview(draft: string): ChatRowPreview {
  return { previewPrefix: '[草稿]', preview: clip(draft) };
}

/** The last message in one line, with who sent it in a group. */
export function messagePreview(
  { channelType, lastMessage }: ChannelSummary,
  myId: string | undefined,
): ChatRowPreview {
  if (!lastMessage) return { preview: '暂无消息' };
  const { senderId, senderName, status, msgType } = lastMessage;
  const mine = senderId === myId;
  if (status === 'recalled') return { preview: `${mine ? '你' : senderName}撤回了一条消息` };
  if (msgType === 'missionCard') return { preview: clip(missionText(lastMessage)) };
  const sender = channelType !== 'dm' && !mine ? `${senderName}：` : '';
  return { preview: sender + bodyOf(lastMessage) };
}

function bodyOf({ msgType, media, text }: Message): string {
  if (msgType === 'image') return '[图片]';
  if (msgType === 'file') return media?.name ? `[文件] ${media.name}` : text || '[文件]';
  return clip(stripMarkdown(text));
}

function missionText({ cardPayload, text }: Message): string {
  const payload = asMap(cardPayload);
  const name = asText(payload?.name);
  const tasks = asMapList(payload?.tasks);
  if (name === undefined || !tasks) return text || '[Mission]';
  const count = (status: string) => tasks.filter((task) => task.status === status).length;
  const title = `[Mission] ${name} · `;
  if (payload?.status === 'cancelled') return `${title}已取消`;
  const label = payload?.status === 'completed' ? '已完成' : '进行中';
  const total = tasks.length - count('cancelled');
  // A card may hold only some of its tasks.
  const isKnown = total > 0 && tasks.length >= (asInt(payload?.taskTotal) ?? 0);
  const whole = `${title}${label} ${count('done')}/${total}`;
  // Cut numbers would be wrong ones.
  return isKnown && whole.length <= longest ? whole : title + label;
}

/** The first characters of a text; none of them takes more than two units. */
function clip(text: string): string {
  if (text.length <= longest) return text;
  return [...text.slice(0, 2 * longest)].slice(0, longest).join('');
}
