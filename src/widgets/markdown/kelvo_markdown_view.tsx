import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import * as TimeStampUtil from '../../core/time_stamp_util';
import { useMotionReduce, useMuted } from '../../motion/motion_scope';
import { revealBlocks } from './block_reveal';
import body from './body_text.module.css';
import { inOrder } from './in_order';
import { MentionContext } from './inline_content';
import type { KelvoMarkdownMention } from './kelvo_markdown_mention';
import styles from './kelvo_markdown_view.module.css';
import { MarkdownBlock } from './markdown_block';
import { MarkdownDocument, type MarkdownKind } from './markdown_document';
import type { MarkdownElement } from './markdown_node';
import { StreamingContext } from './table/markdown_table';
import { EarlierPart, useMarking, useTextParts } from './text_parts';

interface KelvoMarkdownViewProps {
  /** Whose text it is: a message's id, or a key of the document's own. */
  messageId: string;
  text: string;
  /** The text is still being written. */
  streaming?: boolean;
  kind?: MarkdownKind;
  mention?: KelvoMarkdownMention;
  /** Kept free at the end of the last line, as large as what is given: the time of a message stands over it. */
  trailGap?: ReactNode;
  /** Shown behind the last character, or below a block that does not end with text. */
  trailInline?: ReactNode;
  /** It is on its way out: nothing is kept free for it below such a block. */
  trailInlineCollapsed?: boolean;
  /** Asked once, if the text is complete when it is first shown: whether its blocks fade in. */
  claimBlocks?: () => boolean;
}

/** The one view for text with markup: answers, also while they are being written, messages and documents. */
export function KelvoMarkdownView(props: KelvoMarkdownViewProps) {
  return <MarkdownText key={props.messageId} {...props} />;
}

function MarkdownText({
  text,
  streaming = false,
  kind = 'answer',
  mention,
  trailGap,
  trailInline,
  trailInlineCollapsed = false,
  claimBlocks,
}: KelvoMarkdownViewProps) {
  const root = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const muted = useMuted();
  const reveal = useEffectEvent(() => {
    const isClaimed = !streaming && claimBlocks?.();
    if (isClaimed && !reduce && !muted.value && root.current) revealBlocks(root.current);
  });
  useLayoutEffect(() => reveal(), []);

  const { earlier, end } = useTextParts(text, streaming || kind !== 'answer');
  const { marked, onPointerDown } = useMarking();
  const [source] = useState(() => new MarkdownDocument(TimeStampUtil.nowMs));
  const mentions = mention?.pattern;
  const blocks = source.update({ text: end, streaming, kind, mentions });
  const last = blocks.at(-1);
  const isInLine = last !== undefined && endsWithText(last);
  const gap = trailGap && (
    <span className={styles.gap} aria-hidden>
      {trailGap}
    </span>
  );
  const cursor = trailInline && <span className={styles.cursor}>{trailInline}</span>;

  return (
    <MentionContext value={mention}>
      <StreamingContext value={streaming}>
        <div
          ref={root}
          className={`${body.body} ${styles.markdown}`}
          onPointerDown={earlier.length > 0 ? onPointerDown : undefined}
        >
          {inOrder(earlier, (part) => (
            <EarlierPart part={part} needed={marked} />
          ))}
          {inOrder(blocks, (node) =>
            node === last ? (
              <MarkdownBlock node={node} cursor={isInLine && cursor} gap={gap} />
            ) : (
              <MarkdownBlock node={node} />
            ),
          )}
          {!last && gap}
          {!isInLine && !trailInlineCollapsed && trailInline && (
            <div className={styles.below}>{trailInline}</div>
          )}
        </div>
      </StreamingContext>
    </MentionContext>
  );
}

function endsWithText({ tag, children }: MarkdownElement): boolean {
  const last = children.at(-1);
  return /^(?:p|h[1-6])$/.test(tag) && (typeof last !== 'object' || last.tag !== 'img');
}
