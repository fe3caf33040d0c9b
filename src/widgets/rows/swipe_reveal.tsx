import { type MouseEvent, type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { ValueNotifier } from '../../core/notifier';
import { useRead } from '../../core/use_value';
import { followDriver } from '../../motion/follow_driver';
import { ignoreTap } from '../../motion/ignore_tap';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { watchDrag } from '../../motion/pointer_drag';
import { useDriver } from '../../motion/use_driver';
import styles from './swipe_reveal.module.css';

/** Beyond its width the row follows only this part of the finger's way. */
const resistance = 0.3;
/** Milliseconds for the farthest way, and pixels a second that decide whatever the distance. */
const settleTime = 250;
const flingVelocity = 400;
/** Milliseconds and pixels within which a second tap belongs to the first; the row has closed by then. */
const doubleTapTime = 400;
const doubleTapRange = 40;

/** Pulled to the left, the row shows the actions behind it. At most one row of a list is open. */
export function SwipeReveal({
  rowKey,
  openSwipe,
  width = 222,
  beyond = 30,
  locked = false,
  actions,
  children,
}: {
  rowKey: string;
  /** The key of the open row, shared by all rows of the list. */
  openSwipe: ValueNotifier<string | undefined>;
  /** Of the actions together. */
  width?: number;
  /** How much further than they are wide the row can be pulled. */
  beyond?: number;
  /** An action is at work: until it has ended, the row stays as it is. */
  locked?: boolean;
  /** `close` is to be called before an action runs. */
  actions: (close: () => void) => ReactNode;
  children: ReactNode;
}) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  /** How far the row is pulled, in pixels. */
  const pulled = useDriver({ duration: settleTime });
  const revealed = useRead(pulled, (pulled) => pulled.value > 0);

  const settle = (open: boolean) => {
    const target = open ? width : 0;
    const way = Math.abs(target - pulled.value) / (width + beyond);
    void pulled.animateTo(target, reduce ? 0 : way * settleTime, MotionTokens.quint);
  };
  const settleAndTell = (open: boolean) => {
    settle(open);
    openSwipe.value = open ? rowKey : undefined;
  };
  const release = useEffectEvent(settleAndTell);
  const onOtherOpened = useEffectEvent((key: string | undefined) => {
    if (key !== rowKey && pulled.value > 0 && !locked) settle(false);
  });
  const isLocked = useEffectEvent(() => locked);
  useLayoutEffect(() => {
    if (!locked) onOtherOpened(openSwipe.value);
  }, [locked, openSwipe]);

  useLayoutEffect(() => {
    const row = frame.current;
    const shown = content.current;
    if (!row || !shown) return;
    let from = 0;
    const stops = [
      followDriver(pulled, (x) => [[shown, { translate: x > 0 ? `${-x}px` : 'none' }]]),
      // Beyond its width, the panel widens with the way.
      pulled.listen((x) => panel.current?.style.setProperty('width', `${Math.max(width, x)}px`)),
      openSwipe.listen((key) => onOtherOpened(key)),
      watchDrag(
        row,
        { axis: 'x', ignores: () => isLocked() },
        {
          onStart: () => {
            pulled.stop();
            from = fingerWayOf(pulled.value, width);
          },
          onMove: (distance) => {
            pulled.value = pullOf(from - distance, width, beyond);
          },
          onEnd: (velocity) => {
            const fling = Math.abs(velocity) >= flingVelocity;
            release(fling ? velocity < 0 : pulled.value >= width / 2);
          },
          onCancel: () => release(openSwipe.value === rowKey),
        },
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [pulled, openSwipe, rowKey, width, beyond]);

  return (
    <div ref={frame} className={styles.frame}>
      {revealed && (
        <div
          ref={panel}
          className={styles.panel}
          style={{ width }}
          onClickCapture={(event) => {
            const isClosing = openSwipe.value !== rowKey;
            if (isClosing) event.stopPropagation();
            else ignoreSecondTap(event);
          }}
        >
          {actions(() => settleAndTell(false))}
        </div>
      )}
      <div
        ref={content}
        className={styles.content}
        data-revealed={revealed || undefined}
        // A tap on an open row only closes it.
        onClickCapture={(event) => {
          if (!revealed) return;
          event.stopPropagation();
          if (!locked) settleAndTell(false);
        }}
      >
        {children}
      </div>
    </div>
  );
}

/** It would open the row that has come under the finger by then. */
function ignoreSecondTap({ clientX, clientY, timeStamp }: MouseEvent): void {
  const onNextTouch = (next: PointerEvent) => {
    const isSecond =
      next.timeStamp - timeStamp < doubleTapTime &&
      Math.hypot(next.clientX - clientX, next.clientY - clientY) < doubleTapRange;
    if (isSecond) ignoreTap();
  };
  window.addEventListener('pointerdown', onNextTouch, { capture: true, once: true });
}

function pullOf(way: number, width: number, beyond: number): number {
  if (way <= width) return Math.max(0, way);
  return Math.min(width + beyond, width + resistance * (way - width));
}

function fingerWayOf(pull: number, width: number): number {
  return pull <= width ? pull : width + (pull - width) / resistance;
}
