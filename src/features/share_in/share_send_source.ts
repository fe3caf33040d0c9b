import * as FailText from '../../core/fail_text';
import type { ValueListenable } from '../../core/notifier';
import type { ShareBatch } from '../../data/share_in/share_batch';
import type { ShareEntry } from '../../data/share_in/share_item_rule';
import type { Message } from '../../protocol/message';

/** What the sheet sends: a shared batch, which a newer one may replace meanwhile, or a message of another chat. */
export type ShareSendSource =
  { readonly kind: 'batch'; readonly batch: ValueListenable<ShareBatch> } | ForwardSource;

export interface ForwardSource {
  readonly kind: 'forward';
  readonly message: Message;
  readonly forward: (targetChannelId: string) => Promise<unknown>;
}

/** What stands for the message while the member chooses. */
export function entryOf({ msgType, text, media }: Message): ShareEntry {
  if (msgType !== 'image' && msgType !== 'file')
    return { at: 0, kind: 'text', name: '', size: 0, text };
  const name = media?.name ?? (msgType === 'image' ? '图片' : '');
  return { at: 0, kind: msgType, name, mime: media?.mime, size: media?.size ?? 0, text: '', media };
}

/** Answers what went wrong, as a text for the member. */
export async function forward(
  { forward }: ForwardSource,
  targetChannelId: string,
): Promise<string | undefined> {
  try {
    await forward(targetChannelId);
    return undefined;
  } catch (error) {
    return FailText.apiMessage(error) ?? '没能转发，请检查网络后重试';
  }
}
