/*
 * Draws the brand mark and the slanted brand name side by side as one SVG, and can play an intro
 * on it. Sizes are reckoned in heights of the lockup and become pixels only when multiplied by
 * `height`. Layout and intro are worked out once for each language, and the component and
 * `lockupMetrics` read the same results. The intro moves nothing through React: it writes custom
 * properties on the outer SVG, which the parts inside pick up.
 */
import { type CSSProperties, useId, useLayoutEffect, useRef } from 'react';
import { brandName } from '../../core/brand_name';
import type { ValueListenable } from '../../core/notifier';
import { BrandGradient } from './brand_gradient';
import styles from './kelvo_lockup.module.css';
import { type LockupIntro, lockupIntro, type Pen, showIntro } from './lockup_intro';
import { MarkFigures } from './mark_figures';
import { enWordmark, type WordmarkGeometry, zhWordmark } from './wordmark_geometry';

const height = 64;
/** Of the mark's box, and of the room after it, in heights. */
const markWidth = 1.090909;
const gap = 0.16;

interface Lockup {
  readonly wordmark: WordmarkGeometry;
  /** The wordmark's height, in heights. */
  readonly wordHeight: number;
  /**
   * In heights, so the Chinese lockup of about 3.109 becomes some 199 pixels.
   */
  readonly width: number;
  readonly intro: LockupIntro;
}

/**
 * Built once on load, which keeps each `intro` the same object between renders, so the effect
 * below restarts only when the language or `time` changes. `markWidth` and `gap` must be declared
 * above, because `lockup` reads them here.
 */
const zhLockup = lockup(zhWordmark, 0.8584, { pause: 49, speed: 980 });
const enLockup = lockup(enWordmark, 0.72, { pause: 55, speed: 1100 });

/** The brand mark and the brand name, 64 high. With `time`, in seconds, it plays its intro. */
export function KelvoLockup({ zh, time }: { zh: boolean; time?: ValueListenable<number> }) {
  const drawing = useRef<SVGSVGElement>(null);
  const { width, wordHeight, wordmark, intro } = zh ? zhLockup : enLockup;
  // A layout effect sets the first moment before the browser paints; otherwise the finished lockup
  // would flash up first. Later ticks go straight to the element's style without a render.
  useLayoutEffect(() => {
    const svg = drawing.current;
    if (!svg || !time) return;
    const show = () => showIntro(svg, intro, time.value);
    show();
    const stop = time.listen(show);
    return () => {
      // Listening stops first, so that no later tick can set properties again. Showing the end
      // then removes them all, including those of an intro cut short.
      stop();
      showIntro(svg, intro, intro.duration);
    };
  }, [time, intro]);

  const [left, top, right, bottom] = wordmark.bounds;
  return (
    <svg
      ref={drawing}
      className={styles.lockup}
      width={width * height}
      height={height}
      role="img"
      aria-label={brandName(zh)}
    >
      <g className={styles.mark}>
        <svg
          className={styles.open}
          width={markWidth * height}
          height={height}
          viewBox="2 4 96 88"
          aria-hidden="true"
        >
          <MarkFigures />
        </svg>
      </g>
      <svg
        className={styles.open}
        x={(markWidth + gap) * height}
        y={((1 - wordHeight) / 2) * height}
        height={wordHeight * height}
        width={wordHeight * height * aspectOf(wordmark)}
        viewBox={`${left} ${top} ${right - left} ${bottom - top}`}
        aria-hidden="true"
      >
        <Wordmark {...wordmark} />
      </svg>
    </svg>
  );
}

/** The size of the lockup, and the length of its intro in seconds. */
export function lockupMetrics(zh: boolean): { width: number; height: number; duration: number } {
  const { width, intro } = zh ? zhLockup : enLockup;
  return { width: width * height, height, duration: intro.duration };
}

/**
 * Each stroke is one dash followed by a gap, and its offset decides how much is seen; without an
 * intro the offset is 0 and the stroke is whole. For a length of 77 and a width of 14 the gap is
 * 105, so the starting offset of 91 lies inside the gap and hides everything. The matrix slants
 * the upright drawing: a point at y 101 moves left by about 17.8, and `shiftX` brings it back.
 */
function Wordmark({ strokes, strokeWidth, shiftX, circleDot, squareDot }: WordmarkGeometry) {
  // Gradient ids count for the whole document, so two lockups on a page need different ones.
  const id = useId();
  const side = 2 * squareDot.radius;
  return (
    <g transform={`matrix(1 0 -0.176 1 ${shiftX} 0)`}>
      <defs>
        <BrandGradient id={`${id}circle`} tone="warm" {...circleDot} />
        <BrandGradient id={`${id}square`} tone="cool" {...squareDot} />
      </defs>
      <g className={styles.strokes} strokeWidth={strokeWidth}>
        {strokes.map(([path, length], index) => (
          <path
            key={path}
            d={path}
            pathLength={length}
            style={
              {
                strokeDasharray: `${length} ${length + 2 * strokeWidth}`,
                strokeDashoffset: `var(--stroke-${index}, 0)`,
              } as CSSProperties
            }
          />
        ))}
      </g>
      <circle
        className={styles.circleDot}
        cx={circleDot.center[0]}
        cy={circleDot.center[1]}
        r={circleDot.radius}
        fill={`url(#${id}circle)`}
      />
      <rect
        className={styles.squareDot}
        x={squareDot.center[0] - squareDot.radius}
        y={squareDot.center[1] - squareDot.radius}
        width={side}
        height={side}
        rx={squareDot.corner}
        fill={`url(#${id}square)`}
      />
    </g>
  );
}

function lockup(wordmark: WordmarkGeometry, wordHeight: number, pen: Pen): Lockup {
  // For the Chinese name: 1.090909 + 0.16 + 0.8584 × 2.165, about 3.109. Half of what the mark
  // leaves free, about 1.009, is how far right the mark must start to stand in the middle.
  const width = markWidth + gap + wordHeight * aspectOf(wordmark);
  return {
    wordmark,
    wordHeight,
    width,
    intro: lockupIntro(wordmark, pen, (width - markWidth) / 2),
  };
}

function aspectOf({ bounds: [left, top, right, bottom] }: WordmarkGeometry): number {
  return (right - left) / (bottom - top);
}
