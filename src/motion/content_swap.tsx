import { type ReactNode, useRef, useState } from 'react';
import styles from './content_swap.module.css';
import { useTransitionEnd } from './element_motion';
import { useMotionReduce } from './motion_scope';
import { useChanges } from './use_changes';

interface SwapProps {
  /** Names the content: another key swaps, the same one shows its new content in place. */
  swapKey: unknown;
  /** `place-items` of its class says where contents of different sizes stand. */
  className?: string;
  'data-testid'?: string;
  children: ReactNode;
}

/** Cross-fades contents: the new one rises into place while the old one drifts away. */
export function ContentSwap(props: SwapProps) {
  return <PreserveSwitcher {...props} look={styles.drift} />;
}

/** Fades new content in over the old one, which stays whole underneath until then. */
export function FadeOverSwap(props: SwapProps) {
  return <PreserveSwitcher {...props} look={styles.over} />;
}

/** Swaps a text when it changes. It is one line; or, with `wraps`, as many as it needs where text is large. */
export function TextSwap({
  text,
  wraps = false,
  ...place
}: { text: string; wraps?: boolean } & Pick<SwapProps, 'className' | 'data-testid'>) {
  return (
    <ContentSwap swapKey={text} {...place}>
      <div className={styles.line} data-wraps={wraps || undefined}>
        {text}
      </div>
    </ContentSwap>
  );
}

/**
 * Switches contents and keeps each leaving one on screen, with its state, until its exit has run. How they move
 * is up to the class `look`: `@starting-style` under `[data-entering]`, and the end of the exit under
 * `[data-leaving]`. Unless given, they fade.
 */
export function PreserveSwitcher({
  swapKey,
  animate = true,
  look = styles.cross,
  className = '',
  'data-testid': testId,
  children,
}: SwapProps & { animate?: boolean; look?: string }) {
  const reduce = useMotionReduce();
  const current = useChanges(swapKey);
  const [last, setLast] = useState(current);
  const [leaving, setLeaving] = useState<readonly number[]>([]);
  if (last !== current) {
    setLast(current);
    setLeaving([...leaving, last]);
  }
  const layers = animate ? [...leaving, current] : [current];
  return (
    <div
      className={`${styles.stack} ${className}`}
      data-testid={testId}
      data-reduce={reduce || undefined}
      data-still={!animate || undefined}
    >
      {layers.map((layer) => (
        <Layer
          key={layer}
          look={look}
          entering={layer > 0}
          leaving={layer !== current}
          onGone={() => setLeaving((layers) => layers.filter((other) => other !== layer))}
        >
          {children}
        </Layer>
      ))}
    </div>
  );
}

function Layer({
  look,
  entering,
  leaving,
  onGone,
  children,
}: {
  look?: string;
  entering: boolean;
  leaving: boolean;
  onGone: () => void;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  // What is given to a leaving layer is already the next content.
  const [content, setContent] = useState(children);
  if (!leaving && content !== children) setContent(children);
  useTransitionEnd(element, leaving, onGone);
  return (
    <div
      ref={element}
      className={`${styles.layer} ${look}`}
      inert={leaving}
      data-entering={entering || undefined}
      data-leaving={leaving || undefined}
    >
      {leaving ? content : children}
    </div>
  );
}
