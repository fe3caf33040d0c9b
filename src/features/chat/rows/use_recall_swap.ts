import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { fadeIn } from '../../../motion/keyframes';
import { useMotionReduce, useMuted } from '../../../motion/motion_scope';
import * as MotionTokens from '../../../motion/motion_tokens';
import type { ChatMessageVm } from '../model/chat_item_vms';
import styles from './chat_message_row.module.css';

/** The row as it was before its message was taken back. */
interface OldRow {
  readonly copy: HTMLElement;
  readonly height: number;
}

/**
 * For the element of a message's row. When the message is taken back, the row as it was fades away over the line
 * that takes its place, and the height follows.
 */
export function useRecallSwap(
  row: ValueListenable<ChatMessageVm>,
  recalled: boolean,
): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null);
  const old = useRef<OldRow>(undefined);
  const reduce = useMotionReduce();
  const muted = useMuted();

  // Heard before React renders the change.
  const keep = useEffectEvent(() => {
    old.current = muted.value ? undefined : copyOf(element.current);
  });
  useLayoutEffect(
    () =>
      row.listen((next, previous) => {
        if (isRecalled(next) && !isRecalled(previous)) keep();
      }),
    [row],
  );

  const swap = useEffectEvent(() => {
    const leaving = old.current;
    old.current = undefined;
    if (leaving && element.current) play(element.current, leaving, reduce);
  });
  useLayoutEffect(() => {
    if (recalled) swap();
  }, [recalled]);
  return element;
}

function isRecalled({ recallText }: ChatMessageVm): boolean {
  return recallText !== undefined;
}

function copyOf(row: HTMLElement | null): OldRow | undefined {
  // One that is out of sight has no look to fade from.
  if (!row?.checkVisibility({ contentVisibilityAuto: true })) return undefined;
  const copy = row.cloneNode(true) as HTMLElement;
  copy.className += ` ${styles.leaving}`;
  copy.inert = true;
  for (const named of copy.querySelectorAll('[data-testid]')) named.removeAttribute('data-testid');
  return { copy, height: row.offsetHeight };
}

function play(row: HTMLElement, { copy, height }: OldRow, reduce: boolean): void {
  const line = row.firstElementChild;
  const easing = MotionTokens.quint.css;
  const newHeight = row.offsetHeight;
  row.append(copy);
  if (reduce) {
    line?.animate(...fadeIn());
  } else {
    line?.animate({ opacity: [0, 1] }, { delay: 40, duration: 150, easing, fill: 'backwards' });
    row.animate(
      { height: [`${height}px`, `${newHeight}px`] },
      { duration: MotionTokens.base, easing },
    );
  }
  const duration = reduce ? MotionTokens.quick : MotionTokens.exit;
  const exit = copy.animate({ opacity: [1, 0] }, { duration, easing, fill: 'forwards' });
  exit.onfinish = () => copy.remove();
}
