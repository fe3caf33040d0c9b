/*
 * Renders the text of a message, in one way for people and in another for agents. People's words
 * go through markdown only if they need it and otherwise stay plain with their mentions picked
 * out. An agent's words pass through up to three stages: a thinking indicator while there is no
 * text, markdown with a cursor while it streams, and markdown with the time once it is done.
 */
import { useState } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useMotionReduce } from '../../../motion/motion_scope';
import body from '../../../widgets/markdown/body_text.module.css';
import * as HumanMarkdownGuard from '../../../widgets/markdown/human_markdown_guard';
import { KelvoMarkdownView } from '../../../widgets/markdown/kelvo_markdown_view';
import { useChatPage } from '../chat_page_seam';
import type { ChatMessageVm } from '../model/chat_item_vms';
import { ChatThinkingIndicator } from './chat_thinking_row';
import { MentionedText, mentionsOf } from './message_mentions';
import styles from './message_words.module.css';
import { QuoteBlock } from './quote_block';
import { StreamCursor } from './stream_cursor';

/** The words of a message, with what they answer above them and the time at their end. */
export function MessageWords({
  vm,
  claimBlocks,
}: {
  vm: ChatMessageVm;
  claimBlocks?: () => boolean;
}) {
  const { message, senderKind, timeText } = vm;
  const { id, text, status, replyTo } = message;
  // `claimBlocks` is dropped on this path, as only agents' text can come in block by block.
  if (senderKind !== 'agent') {
    return (
      <>
        {replyTo && <QuoteBlock replyTo={replyTo} />}
        <HumanWords vm={vm} />
      </>
    );
  }
  const streaming = status === 'streaming';
  // Whitespace alone still counts as thinking. The quote waits for the first visible words, so it
  // does not stand above a bare indicator.
  const isThinking = streaming && text.trim() === '';
  return (
    <>
      {replyTo && !isThinking && <QuoteBlock replyTo={replyTo} />}
      <AgentWords
        messageId={id}
        text={text}
        streaming={streaming}
        timeText={timeText}
        claimBlocks={claimBlocks}
      />
    </>
  );
}

function HumanWords({ vm }: { vm: ChatMessageVm }) {
  const { message, timeText } = vm;
  const { id, text } = message;
  const page = useChatPage();
  // The profile wants a rectangle to open from, so the tapped point becomes one of a single pixel:
  // a tap at 120, 300 gives `DOMRect(120, 300, 1, 1)`.
  const mention = mentionsOf(vm, (userId, { x, y }) =>
    page.openProfile({ userId, anchor: new DOMRect(x, y, 1, 1) }),
  );
  // The time goes in twice, once with the text, as `trailGap` or `data-time`, and once as the
  // `<time>` itself. Both must carry the same string.
  return (
    <>
      {HumanMarkdownGuard.needsMarkdown(text) ? (
        <KelvoMarkdownView
          messageId={id}
          text={text}
          kind="message"
          mention={mention}
          trailGap={<span className={styles.gap}>{timeText}</span>}
        />
      ) : (
        <div className={`${body.body} ${styles.plain}`} data-time={timeText}>
          {mention ? <MentionedText text={text} mention={mention} /> : text}
        </div>
      )}
      <time className={styles.time}>{timeText}</time>
    </>
  );
}

/** While it is being written, an answer has a cursor at its end; then the time comes in its place. */
function AgentWords({
  messageId,
  text,
  streaming,
  timeText,
  claimBlocks,
}: {
  messageId: string;
  text: string;
  streaming: boolean;
  timeText: string;
  claimBlocks?: () => boolean;
}) {
  const reduce = useMotionReduce();
  // Turns true once and never back, so it still tells after the end that this row saw the answer
  // being written. Only then is there a cursor to collapse and a time that fades in; an answer
  // that was complete at mounting shows its time at once.
  const [hasStreamed, setHasStreamed] = useState(streaming);
  // Setting state while rendering is allowed here because the condition is false on the next pass;
  // without `!hasStreamed` it would loop.
  if (streaming && !hasStreamed) setHasStreamed(true);
  // Must stay below the hooks, since the same component goes on to render the text when it
  // arrives.
  if (streaming && text.trim() === '') return <ChatThinkingIndicator />;
  const time = <time>{timeText}</time>;
  return (
    <>
      <KelvoMarkdownView
        messageId={messageId}
        text={text}
        streaming={streaming}
        trailInline={hasStreamed && <StreamCursor streaming={streaming} />}
        trailInlineCollapsed={!streaming}
        trailGap={!streaming && <span className={styles.gap}>{timeText}</span>}
        claimBlocks={claimBlocks}
      />
      {!streaming &&
        (hasStreamed ? (
          <ArriveFade arrive={!reduce} className={styles.time}>
            {time}
          </ArriveFade>
        ) : (
          <span className={styles.time}>{time}</span>
        ))}
    </>
  );
}
