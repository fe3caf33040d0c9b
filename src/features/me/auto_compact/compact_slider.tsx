/*
 * Lets the member drag the default percentage on a range input. Three values are kept apart: what
 * `line` holds, what `shown` animates, and what the input itself has. The DOM is written by a
 * listener on `shown` and not by rendering, so neither a drag nor a glide needs a render. A drag
 * goes through `move`, which holds back the line, to `release`, which gives it the choice; changes
 * that come from the line glide in.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionTokens from '../../../motion/motion_tokens';
import { useDriver } from '../../../motion/use_driver';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import styles from './auto_compact_page.module.css';
import type { CompactLine } from './compact_line';

const lowest = 30;
const highest = 98;
/** A tick is felt whenever the value passes a multiple of this. */
const tick = 5;

/** The default line, on a slider that the member moves. */
export function CompactSlider({ line }: { line: CompactLine }) {
  const slider = useRef<HTMLInputElement>(null);
  const number = useRef<HTMLSpanElement>(null);
  const reduce = useMotionReduce();
  /** What shows, in percent. */
  const shown = useDriver({ duration: MotionTokens.base, value: line.value });
  // 'refused' lasts until the release, so that being offline is checked once for a drag and not at
  // every step.
  const drag = useRef<'none' | 'moving' | 'refused'>('none');
  const isOffline = useOfflineGuard();

  // A layout effect, because the number is rendered empty and has to be filled before the first
  // paint.
  useLayoutEffect(() => {
    const show = () => {
      if (!slider.current || !number.current) return;
      const percent = Math.round(shown.value);
      slider.current.value = `${shown.value}`;
      slider.current.ariaValueText = `默认自动压缩线 ${percent}%`;
      // 64 gives (64 - 30) / 68 = 0.5. The result is clamped below because the line may hold a
      // value outside the slider: 20 would give a negative part.
      const part = (shown.value - lowest) / (highest - lowest);
      slider.current.style.setProperty('--part', `${Math.min(1, Math.max(0, part))}`);
      number.current.textContent = `${percent}%`;
    };
    show();
    return shown.listen(show);
  }, [shown]);

  // While the member drags, an answer from the server must not pull the slider away from the
  // finger.
  const glide = useEffectEvent((percent: number) => {
    if (drag.current === 'moving' || percent === shown.value) return;
    void shown.animateTo(percent, reduce ? 0 : MotionTokens.base, MotionTokens.quint);
  });
  useEffect(() => line.listen((percent) => glide(percent)), [line]);

  const move = (percent: number) => {
    if (drag.current === 'none') {
      drag.current = isOffline() ? 'refused' : 'moving';
      // Drops an earlier choice that still waits, which would otherwise be sent in the middle of
      // this drag.
      if (drag.current === 'moving') line.hold();
    }
    if (drag.current === 'moving') {
      // Compares before `shown` is overwritten. From 69 to 70 the quotient goes from 13 to 14 and
      // is felt; from 70 to 74 it stays 14. Some browsers have no `vibrate`.
      if (Math.floor(percent / tick) !== Math.floor(shown.value / tick)) navigator.vibrate?.(5);
      shown.value = percent;
    } else if (slider.current) {
      // The browser has already moved the input, so a refused drag is undone by hand at every
      // step.
      slider.current.value = `${shown.value}`;
    }
  };
  // One drag can end with both 'pointerup' and 'change'; the first resets `drag` and the second
  // then returns early. After 'pointercancel' `chosen` is the line's own value: choosing it again
  // puts back a choice that `hold` had dropped, and the slider glides back to it.
  const release = useEffectEvent((chosen: number) => {
    const moved = drag.current === 'moving';
    drag.current = 'none';
    if (!moved) return;
    line.choose(chosen);
    glide(chosen);
  });
  useEffect(() => {
    // React's own `onChange` comes with every step.
    const ending = new AbortController();
    // One signal for the three listeners, so that a single `abort` removes them together.
    const { signal } = ending;
    for (const end of ['change', 'pointerup']) {
      slider.current?.addEventListener(end, () => release(Math.round(shown.value)), { signal });
    }
    // The finger scrolls the page: what it did to the slider on the way was not meant.
    slider.current?.addEventListener('pointercancel', () => release(line.value), { signal });
    return () => ending.abort();
  }, [shown, line]);

  return (
    <div className={styles.card}>
      <div className={styles.head}>
        <span className={styles.label}>默认自动压缩线</span>
        <span ref={number} className={styles.percent} data-testid="ac-value" />
      </div>
      <input
        ref={slider}
        type="range"
        aria-label="默认自动压缩线"
        className={styles.slider}
        min={lowest}
        max={highest}
        step={1}
        defaultValue={line.value}
        data-testid="ac-slider"
        onInput={({ currentTarget }) => move(currentTarget.valueAsNumber)}
      />
      <div className={styles.bounds} aria-hidden>
        <span>{lowest}%</span>
        <span>{highest}%</span>
      </div>
    </div>
  );
}
