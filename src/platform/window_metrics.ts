import { ValueNotifier } from '../core/notifier';
import type { KelvoHost } from './host_bridge';

export interface EdgeInsets {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export const noInsets: EdgeInsets = { left: 0, top: 0, right: 0, bottom: 0 };

/** The window in CSS pixels. */
export interface WindowMetrics {
  readonly width: number;
  readonly height: number;
  /**
   * How high the window was before it got lower with the on-screen keyboard, as in many web views: what is a tablet stays
   * one. Undefined when it did not.
   */
  readonly heightBefore?: number;
  /** What system bars and cut-outs cover; a keyboard in front of them changes nothing here. */
  readonly viewPadding: EdgeInsets;
  /** How much of the window the on-screen keyboard covers, from the bottom. */
  readonly keyboard: number;
  /** The bottom of `viewPadding` holds the system's keys for back and home; else it goes by swipes. */
  readonly navigationKeys: boolean;
  /** The text size that the member has set in the system: 1 as delivered, 2 for twice as large. */
  readonly textScale: number;
}

/** What only the style sheets' `env()` tells. */
type SystemFacts = Pick<WindowMetrics, 'viewPadding' | 'textScale'>;

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean;
  readonly boundingRect: DOMRectReadOnly;
}

/** The metrics of the browser's window; in tests a plain `ValueNotifier` takes its place. */
export class BrowserWindowMetrics extends ValueNotifier<WindowMetrics> {
  readonly #ending = new AbortController();
  readonly #probe: SystemProbe;
  #leaving?: ReturnType<typeof setTimeout>;

  constructor() {
    const keyboard = virtualKeyboard();
    // Only then does the browser tell the keyboard's size instead of shrinking the page.
    if (keyboard) keyboard.overlaysContent = true;
    const probe = new SystemProbe();
    super(measure(probe.read()), sameMetrics);
    this.#probe = probe;

    const { signal } = this.#ending;
    const onKeyboard = () => {
      this.value = measure(this.value, this.value);
    };
    const onWindow = () => {
      this.value = measure(probe.read(), this.value);
    };
    // A window that is still low when a keyboard would be gone was divided.
    const onLeft = () => {
      clearTimeout(this.#leaving);
      this.#leaving = setTimeout(() => {
        if (!isTyping()) this.value = measure(probe.read());
      }, 1000);
    };
    window.addEventListener('resize', onWindow, { signal });
    document.addEventListener('focusout', onLeft, { signal });
    probe.listen(onWindow);
    window.visualViewport?.addEventListener('resize', onKeyboard, { signal });
    keyboard?.addEventListener('geometrychange', onKeyboard, { signal });
  }

  override dispose(): void {
    this.#ending.abort();
    clearTimeout(this.#leaving);
    this.#probe.dispose();
    super.dispose();
  }
}

function measure({ viewPadding, textScale }: SystemFacts, last?: WindowMetrics): WindowMetrics {
  const { innerWidth: width, innerHeight: height } = window;
  return {
    width,
    height,
    heightBefore: last?.width === width ? heightBefore(last, height) : undefined,
    viewPadding,
    textScale,
    keyboard: Math.max(virtualKeyboard()?.boundingRect.height ?? 0, coveredBelow()),
    // No browser tells, and most devices have none.
    navigationKeys: (window as { kelvoHost?: KelvoHost }).kelvoHost?.navigationKeys ?? false,
  };
}

function heightBefore(last: WindowMetrics, height: number): number | undefined {
  const { heightBefore = isTyping() ? last.height : 0 } = last;
  return heightBefore > height ? heightBefore : undefined;
}

/** Only then is there a keyboard. */
const isTyping = () => document.activeElement?.matches('input, textarea') ?? false;

function virtualKeyboard(): VirtualKeyboard | undefined {
  return (navigator as { virtualKeyboard?: VirtualKeyboard }).virtualKeyboard;
}

/** What lies below the part of the page that can be seen: a keyboard, but not a pinch zoom. */
function coveredBelow(): number {
  const seen = window.visualViewport;
  if (!seen) return 0;
  return Math.max(0, Math.round(window.innerHeight - seen.offsetTop - seen.height * seen.scale));
}

/** `env()` can only be read through an element that uses it. */
class SystemProbe {
  readonly #element = document.createElement('div');
  #observer: ResizeObserver | undefined;

  constructor() {
    // Its size changes with every inset, also when a phone on its side is turned by half: then the insets left and right
    // only change places, and the window tells nothing. The same goes for the text size, which stands in the indent.
    this.#element.style.cssText = `position: fixed; visibility: hidden; pointer-events: none;
      width: calc(env(safe-area-inset-left, 0px) + 2 * env(safe-area-inset-right, 0px));
      height: calc(env(safe-area-inset-top, 0px) + 2 * env(safe-area-inset-bottom, 0px)
        + 100px * env(preferred-text-scale, 1));
      text-indent: calc(100px * env(preferred-text-scale, 1));
      padding: env(safe-area-inset-top, 0px) env(safe-area-inset-right, 0px)
        env(safe-area-inset-bottom, 0px) env(safe-area-inset-left, 0px)`;
    document.documentElement.append(this.#element);
  }

  read(): SystemFacts {
    const style = getComputedStyle(this.#element);
    return {
      viewPadding: {
        left: Number.parseFloat(style.paddingLeft),
        top: Number.parseFloat(style.paddingTop),
        right: Number.parseFloat(style.paddingRight),
        bottom: Number.parseFloat(style.paddingBottom),
      },
      textScale: Number.parseFloat(style.textIndent) / 100,
    };
  }

  listen(onChange: () => void): void {
    this.#observer = new ResizeObserver(onChange);
    this.#observer.observe(this.#element);
  }

  dispose(): void {
    this.#observer?.disconnect();
    this.#element.remove();
  }
}

function sameMetrics(a: WindowMetrics, b: WindowMetrics): boolean {
  return (
    a.width === b.width &&
    a.height === b.height &&
    a.heightBefore === b.heightBefore &&
    a.keyboard === b.keyboard &&
    a.navigationKeys === b.navigationKeys &&
    a.textScale === b.textScale &&
    sameInsets(a.viewPadding, b.viewPadding)
  );
}

function sameInsets(a: EdgeInsets, b: EdgeInsets): boolean {
  return a.left === b.left && a.top === b.top && a.right === b.right && a.bottom === b.bottom;
}
