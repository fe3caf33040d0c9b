/*
 * Draws a quoted message as one pressable line, with its text from replyTo and the jump from the
 * chat page.
 */
import { stripMarkdown } from '../../../core/strip_markdown';
import { Pressable } from '../../../motion/pressable';
import type { MessageReplyTo } from '../../../protocol/message';
import { useChatPage } from '../chat_page_seam';
import styles from './quote_block.module.css';

/** What the message answers. A tap leads there. */
export function QuoteBlock({ replyTo }: { replyTo: MessageReplyTo }) {
  // A decisionAsk wins over the preview, even when it is empty, and keeps its Markdown.
  const { id, senderName, preview, decisionAsk } = replyTo;
  const page = useChatPage();
  return (
    <Pressable kind="text" className={styles.quote} onClick={() => void page.locate(id)}>
      <span>
        <b>{senderName}</b> {decisionAsk ?? stripMarkdown(preview)}
      </span>
    </Pressable>
  );
}
