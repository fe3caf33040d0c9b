/*
 * Draws the control bar that lies over a video and feeds taps, drags and keys back into one shared
 * `VideoControls`. The parts hold no playback state of their own: each reads what it needs from
 * `controls`, and the buttons and `watchScrub` call its methods, whose notifications bring the new
 * state back here. Progress takes a shorter way, from a listener straight into a CSS property.
 * `place` decides the sizes and the test ids.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useRead } from '../../../core/use_value';
import { Pressable } from '../../../motion/pressable';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { playTime } from '../model/chat_format_util';
import styles from './video_bar.module.css';
import type { VideoControls } from './video_controls';
import { watchScrub } from './watch_scrub';

/** Play and pause, the scrubber, the times, and at the end a button of the caller's. */
export function VideoBar({
  controls,
  place,
  className = '',
  children,
}: {
  controls: VideoControls;
  /** There is little room in a card, so what the finger is on grows there. */
  place: 'card' | 'page';
  className?: string;
  children: ReactNode;
}) {
  const isPlaying = useRead(controls, (controls) => controls.isPlaying);
  const inCard = place === 'card';
  // Prefixes the test ids, so a card gives `video-pp` and a page `video-fs-pp`.
  const key = inCard ? 'video' : 'video-fs';
  return (
    <KelvoGlassSurface
      glassKind="clear"
      radius={22}
      className={`${styles.bar} ${className}`}
      data-testid={`${key}-bar`}
    >
      <VideoBarButton
        label={isPlaying ? '暂停' : '播放'}
        data-testid={`${key}-pp`}
        onClick={() => void controls.togglePlayback()}
      >
        <ChatIcon kind={isPlaying ? 'pause' : 'play'} size={inCard ? 16 : 18} />
      </VideoBarButton>
      <VideoScrubber controls={controls} grows={inCard} data-testid={`${key}-scrub`} />
      <VideoTimes controls={controls} maxWidth={inCard ? 84 : undefined} />
      {children}
    </KelvoGlassSurface>
  );
}

/**
 * `children`, `onClick` and the test id travel in `button`; `kind`, the class and the spoken label
 * come after the spread, so a caller cannot replace them.
 */
export function VideoBarButton({
  label,
  ...button
}: {
  label: string;
  'data-testid': string;
  onClick: () => void;
  children: ReactNode;
}) {
  return <Pressable {...button} kind="text" className={styles.button} aria-label={label} />;
}

function VideoScrubber({
  controls,
  grows,
  ...rest
}: {
  controls: VideoControls;
  grows: boolean;
  'data-testid': string;
}) {
  const element = useRef<HTMLDivElement>(null);
  const isScrubbing = useRead(controls, (controls) => controls.isScrubbing);
  // The position is in milliseconds, so 61,900 becomes 61 and the selected value stays the same
  // within a second.
  const seconds = useRead(controls, (controls) => Math.floor(controls.position / 1000));
  const length = useRead(controls, (controls) => Math.floor(controls.duration / 1000));
  // `show` runs once by hand because the listener only hears later changes; in a layout effect the
  // first value is set before the browser paints. The cleanup ends both the listener and the
  // gestures, so other `controls` never share the element with the old ones.
  useLayoutEffect(() => {
    const scrubber = element.current;
    if (!scrubber) return;
    const show = () => scrubber.style.setProperty('--progress', `${controls.progress}`);
    show();
    const stopShowing = controls.listen(show);
    const stopWatching = watchScrub(scrubber, controls);
    return () => {
      stopWatching();
      stopShowing();
    };
  }, [controls]);
  // `false || undefined` leaves the data attributes out; a plain `false` would be written as the
  // text "false", and a style that asks only whether the attribute exists would match it.
  return (
    <div
      {...rest}
      ref={element}
      className={styles.scrubber}
      data-grows={grows || undefined}
      data-scrubbing={isScrubbing || undefined}
      role="slider"
      tabIndex={0}
      aria-label="播放进度"
      aria-valuemin={0}
      aria-valuemax={length}
      aria-valuenow={seconds}
      aria-valuetext={playTime(seconds * 1000)}
    >
      <div className={styles.track} />
    </div>
  );
}

function VideoTimes({ controls, maxWidth }: { controls: VideoControls; maxWidth?: number }) {
  const text = useRead(
    controls,
    (controls) => `${playTime(controls.position)}\u00a0/ ${playTime(controls.duration)}`,
  );
  // All digits are as wide, and the signs between them as narrow.
  const widthAt12 = 5.9 * text.length;
  // Shrinks long times to fit `maxWidth`. With 84, 14 characters would fit at 12.2px, so 12px
  // stands; 20 characters measure 118 at 12px and get about 8.5px, divided by the text scale.
  // Without `maxWidth` the size is undefined and no inline size is set.
  const fontSize = maxWidth && `min(12px, ${(12 * maxWidth) / widthAt12}px / var(--text-scale))`;
  return (
    <span className={styles.times} style={{ fontSize }}>
      {text}
    </span>
  );
}
