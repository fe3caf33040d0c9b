import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useTransitionEnd } from './element_motion';
import styles from './exit_out.module.css';
import { useMotionReduce, useMuted } from './motion_scope';

/** `auto` sinks what is as low as a row, and only fades what is higher. */
export type ExitShape = 'auto' | 'chip' | 'drop' | 'fade';

const rowHeight = 48;

/**
 * Plays the exit of its content once `leaving` is set and then calls `onGone`, for the owner to remove it.
 * Cleared half-way, the content comes back from where it is.
 */
export function ExitOut({
  leaving,
  shape = 'auto',
  onGone,
  className = '',
  children,
}: {
  leaving: boolean;
  shape?: ExitShape;
  onGone?: () => void;
  className?: string;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const muted = useMuted();
  const [exit, setExit] = useState<Exclude<ExitShape, 'auto'>>();
  useLayoutEffect(() => {
    if (!leaving) return setExit(undefined);
    // Measuring also settles the look that the exit starts from, so that new content can leave at once.
    const height = muted.value ? 0 : (element.current?.offsetHeight ?? 0);
    setExit(shape === 'auto' ? (height <= rowHeight ? 'drop' : 'fade') : shape);
  }, [leaving, shape, muted]);
  useTransitionEnd(element, exit !== undefined, () => onGone?.());

  const still = reduce && (shape === 'auto' || shape === 'fade');
  return (
    <div
      ref={element}
      className={`${styles.content} ${className}`}
      inert={leaving}
      data-exit={exit}
      data-reduce={reduce || undefined}
      data-still={still || undefined}
    >
      {children}
    </div>
  );
}

/** Shows what `children` makes of the value; when there is none any more, the last one leaves first. */
export function ExitHold<T>({
  value,
  shape,
  onGone,
  className,
  children,
}: {
  value: T | undefined;
  shape?: ExitShape;
  /** The last one has left. */
  onGone?: () => void;
  className?: string;
  children: (value: T) => ReactNode;
}) {
  const [last, setLast] = useState(value);
  if (value !== undefined && !Object.is(value, last)) setLast(value);
  const shown = value ?? last;
  if (shown === undefined) return null;
  return (
    <ExitOut
      leaving={value === undefined}
      shape={shape}
      className={className}
      onGone={() => {
        setLast(undefined);
        onGone?.();
      }}
    >
      {children(shown)}
    </ExitOut>
  );
}
