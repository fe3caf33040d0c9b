/*
 * Draws the panel in which a PIN is entered, arranged to suit its own measured size. It owns one
 * PinEntry, shared by the dots and the keypad: digits go from the keys into the entry, four of
 * them go on to onFilled, and the outcome comes back through the entry's state to the dots. Title,
 * message and step come from the owner as props. The first render has no size yet and yields only
 * the empty outer element; its measurement then picks the layout that the rest is built from.
 */
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { appLockPlatform } from '../../../data/app_lock/app_lock_providers';
import { useElementMotion } from '../../../motion/element_motion';
import * as MotionTokens from '../../../motion/motion_tokens';
import { Pressable } from '../../../motion/pressable';
import { useChanges } from '../../../motion/use_changes';
import { useTextScale } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { AppLockText } from '../app_lock_text';
import { PinDots } from './pin_dots';
import { type AppLockPinOutcome, PinEntry } from './pin_entry';
import { type BiometricKey, PinKeypad } from './pin_keypad';
import * as PinLayout from './pin_layout';
import styles from './pin_panel.module.css';

export interface PinPanelProps {
  text: AppLockText;
  title: string;
  /** Judges each PIN. The function that the panel has at first is used as long as it is shown. */
  onFilled: (pin: string) => Promise<AppLockPinOutcome>;
  /** Under the dots; bad news unless it `isInfo`. */
  message?: { readonly text: string; readonly isInfo?: boolean };
  /** The texts slide when it changes: from the left with `stepBack`. */
  step?: number;
  /**
   * Read only at the moment step changes; changing it alone moves nothing.
   */
  stepBack?: boolean;
  /** What stands above the title where there is room; it gets its size. */
  mark?: (size: number) => ReactNode;
  /** No PIN is taken any more. */
  closed?: boolean;
  /** The panel is coming in. */
  arriving?: boolean;
  /**
   * Also offered as a text link when the window is too small for keys.
   */
  biometric?: BiometricKey;
  /** Without it, the room for the link stays empty. */
  onForgot?: () => void;
  /**
   * Two columns and the notice for a tiny window are centered even without it.
   */
  centered?: boolean;
  /**
   * Both insets become padding of the panel and are taken off the height that the layout may fill.
   */
  topInset: number;
  bottomInset: number;
}

/** Where a PIN is entered. It knows nothing of locks: whoever shows it judges the digits. */
export function AppLockPinPanel({
  text,
  onFilled,
  mark,
  closed,
  arriving,
  biometric,
  onForgot,
  centered,
  topInset,
  bottomInset,
  ...words
}: PinPanelProps) {
  const platform = useProvider(appLockPlatform);
  const entry = useOwned(
    () =>
      new PinEntry(async (pin) => {
        // If onFilled fails, the error passes through to the entry, which clears the digits as for
        // "next"; there is no haptic then. A rejection is felt just before the entry takes it up
        // and the dots shake.
        const outcome = await onFilled(pin);
        if (outcome === 'reject') platform.errorHaptic();
        return outcome;
      }),
  );
  const panel = useRef<HTMLDivElement>(null);
  const size = useSize(panel);
  const { pad } = useOverlayFrame();
  const textScale = useTextScale();
  // The measured height includes the padding, hence the subtraction. A phone panel 750 high with
  // insets of 54 and 34 leaves 662, just enough for T0 with a mark at the usual text size.
  const layout =
    size &&
    PinLayout.resolve({
      formFactor: pad ? 'pad' : 'phone',
      showMark: mark !== undefined,
      height: size.height - topInset - bottomInset,
      width: size.width,
      textScale,
    });
  // Used by both the tiny and the full arrangement, of which at most one is rendered.
  const forgot = (
    <div className={styles.forgot} inert={closed}>
      {onForgot && (
        <Pressable kind="text" className={styles.link} onClick={onForgot}>
          {text.in('忘记密码', 'Forgot PIN?')}
        </Pressable>
      )}
    </div>
  );
  return (
    <div
      ref={panel}
      className={styles.panel}
      lang={text.in('zh', 'en')}
      style={{ paddingTop: topInset, paddingBottom: bottomInset }}
      data-centered={centered || layout?.isTwoColumn || layout?.isTiny || undefined}
      data-arriving={arriving || undefined}
    >
      {layout?.isTiny && (
        <div className={styles.tiny}>
          <p data-testid="pin-too-small">
            {text.in('窗口太小，拉大一点再继续', 'Make this window larger to continue.')}
          </p>
          {biometric && (
            <Pressable kind="text" className={styles.link} onClick={biometric.onPress}>
              {text.of('keyBio')}
            </Pressable>
          )}
          {forgot}
        </div>
      )}
      {layout && !layout.isTiny && (
        <div
          className={styles.parts}
          style={lengthsOf(layout)}
          data-layout={layout.id}
          data-two-column={layout.isTwoColumn || undefined}
        >
          {mark && layout.hasMark && <div className={styles.mark}>{mark(layout.markSize)}</div>}
          <Words entry={entry} text={text} {...words} />
          <div className={styles.keys} inert={closed}>
            <PinKeypad entry={entry} text={text} biometric={biometric} />
          </div>
          {forgot}
        </div>
      )}
    </div>
  );
}

/**
 * Stays mounted from step to step, so that title, dots and message slide as one block and the
 * effect can notice the change. An owner that gives no step keeps 0 throughout and sees no slide.
 */
function Words({
  entry,
  text,
  title,
  message,
  step = 0,
  stepBack = false,
}: { entry: PinEntry } & Pick<PinPanelProps, 'text' | 'title' | 'message' | 'step' | 'stepBack'>) {
  const element = useRef<HTMLDivElement>(null);
  const { reduce, muted, play } = useElementMotion(element);
  const steps = useChanges(step);
  const slide = useEffectEvent(() => {
    if (muted.value) return;
    // Going back from step 1 to 0 starts 8px to the left, going on starts 8px to the right. With
    // reduced motion the texts stay in place and only fade, for the quick duration.
    const from = reduce ? '0' : `${stepBack ? -8 : 8}px`;
    play(
      [
        { opacity: 0, translate: from },
        { opacity: 1, translate: '0' },
      ],
      {
        duration: reduce ? MotionTokens.quick : MotionTokens.base,
        easing: MotionTokens.quint.css,
      },
    );
  });
  // Before the paint, so that the new texts do not flash at full opacity before the slide starts.
  useLayoutEffect(() => {
    if (steps > 0) slide();
  }, [steps]);
  // The live region is there even without a message, because screen readers announce what changes
  // inside a region they already know. Keyed by its text, a different message gets a new
  // paragraph, while the same one keeps its element.
  return (
    <div ref={element} className={styles.words}>
      <h1 className={styles.title}>{title}</h1>
      <PinDots entry={entry} text={text} />
      <div className={styles.message} data-testid="pin-message" aria-live="assertive">
        {message && (
          <p key={message.text} data-info={message.isInfo || undefined}>
            {message.text}
          </p>
        )}
      </div>
    </div>
  );
}

/**
 * The stylesheet gets the lengths as custom properties, which CSSProperties does not list, hence
 * the cast. The size of the mark is not among them: it is handed to the mark function instead.
 */
function lengthsOf(layout: PinLayout.AppLockPinLayout): CSSProperties {
  return {
    '--mark-gap': `${layout.markGap}px`,
    '--title-gap': `${layout.titleGap}px`,
    '--dots-gap': `${layout.dotsGap}px`,
    '--message-gap': `${layout.messageGap}px`,
    '--keypad-gap': `${layout.keypadGap}px`,
    '--key-width': `${layout.keyWidth}px`,
    '--row-height': `${layout.rowHeight}px`,
    '--key-size': `${layout.keySize}px`,
    '--digit-size': `${layout.digitSize}px`,
  } as CSSProperties;
}

/** The element's size, known before it is painted. */
function useSize(element: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState<{ width: number; height: number }>();
  // Setting state in a layout effect renders again before the paint, so the empty first render is
  // not seen.
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    // offsetWidth and offsetHeight leave transforms out of account, so a panel that is being
    // scaled or moved still measures its layout size.
    const measure = () => setSize({ width: current.offsetWidth, height: current.offsetHeight });
    // The observer reports only later, after this effect; without this call the first size would
    // come too late for the render before the paint.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}
