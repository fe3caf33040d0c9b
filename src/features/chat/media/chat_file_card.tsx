/*
 * Draws a file message as a card whose tap depends on what the attachment cache holds. The state
 * from `useAttachment` decides what a tap does, what `MetaLine` says under the name and what
 * `Slot` draws at the side. The tap itself only calls the cache and tells of a failure; progress
 * comes back through that state. A file that is still on its way takes no tap and has an empty
 * slot.
 */
import { type ReactNode, useState } from 'react';
import { asFileName } from '../../../core/file_name';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { AttachmentState } from '../../../data/media/attachment_cache';
import { useAttachment } from '../../../data/media/use_attachment';
import * as LocalMediaUrl from '../../../data/messages/local_media_url';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { useChatPage } from '../chat_page_seam';
import * as ChatFormatUtil from '../model/chat_format_util';
import type { ChatMessageViewProps } from '../rows/message_views';
import styles from './chat_file_card.module.css';
import { ChatFileTile } from './chat_file_tile';

/** A file in a conversation: the first tap fetches it, the next one opens it. */
export function ChatFileCard({ vm: { message, senderKind } }: ChatMessageViewProps) {
  const { url = '', name, size, mime } = message.media ?? {};
  // With `||` an empty name falls through just like a missing one; `??` would keep it and leave
  // the card without a title.
  const fileName = name || asFileName(message.text) || '文件';
  const cache = useProvider(DataProviders.attachmentCache);
  const page = useChatPage();
  const isShown = useIsShown();
  const state = useAttachment(cache, url);
  const { status } = state;
  const isOnItsWay = LocalMediaUrl.unwrap(url) !== undefined;
  const act = async () => {
    const isHere = status === 'cached';
    const result = await (isHere ? cache.openCached(url, mime) : cache.download(url, fileName));
    // The fetch can outlast the card, so `isShown` is asked after the wait, not before it.
    if (!result.ok && isShown()) page.hint(result.message);
  };
  // While a download runs the card has no handler, so a second tap cannot ask for the same file
  // again.
  return (
    <Pressable
      kind="object"
      className={styles.card}
      data-mine={senderKind === 'me' || undefined}
      onClick={isOnItsWay || status === 'downloading' ? undefined : () => void act()}
    >
      <ChatFileTile mime={mime} fileName={fileName} />
      <span className={styles.words}>
        <span className={styles.name}>{fileName}</span>
        <MetaLine size={ChatFormatUtil.fileSize(size)} status={status} />
      </span>
      <span className={styles.slot}>{!isOnItsWay && <Slot state={state} />}</span>
    </Pressable>
  );
}

function MetaLine({ size, status }: { size: string; status: AttachmentState['status'] }) {
  const [seen, setSeen] = useState({ status, justDone: false });
  // Setting state during render makes React render this again at once, and the check stops that
  // after one round. Going from downloading to cached sets `justDone`; a file that was cached from
  // the start leaves it false.
  if (seen.status !== status) {
    setSeen({ status, justDone: status === 'cached' && seen.status === 'downloading' });
  }
  if (status !== 'cached') {
    return (
      <span className={styles.meta}>
        <span>
          {size}
          {status === 'downloading' && ' · 正在下载'}
        </span>
      </span>
    );
  }
  return (
    <ArriveFade arrive={seen.justDone} className={styles.meta}>
      <span>{size} · </span>
      <span className={styles.tick}>
        <ChatIcon kind="tick" size={13} />
      </span>
      已下载
    </ArriveFade>
  );
}

/** Offers the download, and shows how far it is. */
function Slot({ state: { status, percent } }: { state: AttachmentState }): ReactNode {
  // Stands before the early returns because hooks must run in the same order on each render.
  const reduce = useMotionReduce();
  if (status === 'cached') return null;
  if (status !== 'downloading') {
    return (
      <span className={styles.offer}>
        <ChatIcon kind="arrowDown" size={18} />
      </span>
    );
  }
  // With a `pathLength` of 100 the offset counts in percent: 30 gives 70. An unknown percent
  // counts as 0. The limits hold for the ring only; the number next to it is shown as it comes.
  const progress = Math.min(100, Math.max(0, percent ?? 0));
  return (
    <>
      <svg className={styles.ring} viewBox="0 0 32 32" aria-hidden>
        <circle cx="16" cy="16" r="13.5" />
        {/* Nothing yet must not show as the dot of its round ends. */}
        {progress > 0 && (
          <circle
            className={styles.arc}
            cx="16"
            cy="16"
            r="13.5"
            pathLength="100"
            strokeDashoffset={100 - progress}
            data-still={reduce || undefined}
          />
        )}
      </svg>
      {percent}
    </>
  );
}
