import { type CSSProperties, type PointerEvent, type ReactNode, useState } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useRead, useValue } from '../../../core/use_value';
import { Pressable } from '../../../motion/pressable';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoMarkdownMention } from '../../../widgets/markdown/kelvo_markdown_mention';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { MentionedText } from '../rows/message_mentions';
import type { PickedMention } from './kept_drafts';
import type { MessageInput } from './message_input';
import styles from './text_field.module.css';

/** Grows with its text up to a few lines, and scrolls from then on. */
export function TextField({
  input,
  mentions,
  onBlur,
}: {
  input: MessageInput;
  mentions: ValueListenable<readonly PickedMention[]>;
  onBlur: () => void;
}) {
  const [pressedSide, setPressedSide] = useState<'left' | 'right'>();
  const endPress = () => setPressedSide(undefined);
  return (
    <>
      <Scroller>
        <MentionMarks input={input} mentions={mentions} />
        <textarea
          ref={input.attach}
          className={styles.input}
          rows={1}
          placeholder="发消息…"
          enterKeyHint="send"
          onContextMenu={(event) => setPressedSide(sideOf(event))}
          onPointerDown={endPress}
          onInput={endPress}
          onBlur={() => {
            endPress();
            onBlur();
          }}
        />
      </Scroller>
      {pressedSide && (
        <KelvoGlassSurface
          glassKind="regular"
          radius={20}
          className={styles.lineBreak}
          data-side={pressedSide}
        >
          <Pressable kind="chrome" onClick={() => input.type('\n')}>
            换行
          </Pressable>
        </KelvoGlassSurface>
      )}
    </>
  );
}

/** Shows a text as it stood in the field, to be read and copied only. */
export function LockedField({ text, label }: { text: string; label: string }) {
  return (
    <Scroller>
      <textarea className={styles.input} rows={1} value={text} aria-label={label} readOnly />
    </Scroller>
  );
}

function Scroller({ children }: { children: ReactNode }) {
  const { metrics } = useOverlayHost();
  const lines = useRead(metrics, (metrics) => {
    const { compactLandscape, keyboard } = overlayFrameOf(metrics.value);
    return compactLandscape && keyboard > 0 ? 3 : 5;
  });
  return (
    <div className={styles.scroller} style={{ '--lines': lines } as CSSProperties}>
      {children}
    </div>
  );
}

/** The system's own menu opens over the finger: what comes with it goes to the other side. */
function sideOf({ clientX, currentTarget }: Pick<PointerEvent, 'clientX' | 'currentTarget'>) {
  const { left, width } = currentTarget.getBoundingClientRect();
  return clientX < left + width / 2 ? 'right' : 'left';
}

/**
 * A text area has one look for all of its text. So when there are mentions, the same text lies under it, where they
 * stand out, and its own is transparent. What an input method is at work on only the text area can show.
 */
function MentionMarks({
  input,
  mentions,
}: {
  input: MessageInput;
  mentions: ValueListenable<readonly PickedMention[]>;
}) {
  const picked = useValue(mentions);
  const composing = useValue(input.composing);
  if (picked.length === 0 || composing) return null;
  return <MarkedText input={input} names={picked.map(({ name }) => name)} />;
}

function MarkedText({ input, names }: { input: MessageInput; names: readonly string[] }) {
  const text = useValue(input.text);
  const mention = new KelvoMarkdownMention(names, new Map(), styles.mention ?? '');
  return (
    <div className={styles.marks} translate="no" aria-hidden>
      <MentionedText text={text} mention={mention} />
    </div>
  );
}
