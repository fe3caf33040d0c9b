import type { Unsubscribe, ValueListenable } from '../../core/notifier';
import { reducedMotion } from '../../motion/motion_scope';
import { ScrollFollow, scrollerOf } from '../../motion/scroll_follow';
import type { WindowMetrics } from '../../platform/window_metrics';
import { cursorLineOf, type Field } from './cursor_line';

type Metrics = ValueListenable<Pick<WindowMetrics, 'height' | 'keyboard'>>;

/** From here to there on screen. */
interface Span {
  readonly top: number;
  readonly bottom: number;
}

/** What stays free around the cursor's line, and around a field that can be seen as a whole; see `TypingInSight`. */
const aroundLine = 20;
const aroundField = 8;

/**
 * Who types sees what they type: on every page and sheet, the line with the cursor stays above the on-screen keyboard,
 * and the whole field where there is room for it. Views have nothing to do. A page that reaches down behind the keyboard
 * gets the room to be scrolled above it in `--keyboard-room`, and returns to where it was when the keyboard goes. Where
 * something else belongs in sight with the text, the field has a larger `scroll-margin`.
 */
export class TypingInSight {
  readonly #metrics: Metrics;
  readonly #stop: Unsubscribe;
  readonly #ending = new AbortController();
  readonly #sizes = new ResizeObserver(() => {
    // Who has scrolled away from the field to read is not called back by what others do.
    if (this.#page?.isInSight) this.#showSoon();
  });
  /** What the field scrolls in. */
  #page: TypedPage | undefined;
  #frame = 0;

  constructor(metrics: Metrics) {
    this.#metrics = metrics;
    this.#stop = metrics.listen(() => {
      if (this.#isUp) this.#showSoon();
      else void this.#leave();
    });
    const { signal } = this.#ending;
    document.addEventListener('focusin', ({ target }) => this.#enter(target), { signal });
    // It also tells of all that is typed.
    document.addEventListener('selectionchange', () => this.#showSoon(), { signal });
    // The member may have begun before this was loaded.
    this.#enter(document.activeElement);
    this.#showSoon();
  }

  dispose(): void {
    this.#stop();
    this.#ending.abort();
    this.#sizes.disconnect();
    cancelAnimationFrame(this.#frame);
    this.#page?.dispose();
  }

  get #isUp(): boolean {
    return this.#metrics.value.keyboard > 0;
  }

  #enter(target: EventTarget | null): void {
    this.#sizes.disconnect();
    if (!isField(target)) return;
    this.#sizes.observe(target);
    const scroller = scrollerOf(target);
    // What appears above the field moves it.
    if (scroller) for (const part of [scroller, ...scroller.children]) this.#sizes.observe(part);
    // From one field to the next, it is still the same writing.
    if (this.#page?.room && this.#page.scroller === scroller) return;
    this.#page?.dispose();
    this.#page = scroller ? new TypedPage(scroller) : undefined;
  }

  /** Once everything has its new size. */
  #showSoon(): void {
    cancelAnimationFrame(this.#frame);
    if (this.#isUp) this.#frame = requestAnimationFrame(() => this.#show());
  }

  #show(): void {
    const field = document.activeElement;
    if (!isField(field)) return;
    const moves = movesAround(field);
    if (moves.length > 0) {
      void Promise.allSettled(moves).then(() => this.#showSoon());
      return;
    }
    const line = lineWithin(field);
    if (!this.#page) return;
    this.#page.follow.reduced = reducedMotion.read();
    const { height, keyboard } = this.#metrics.value;
    this.#page.show(field, line, height - keyboard);
  }

  async #leave(): Promise<void> {
    const page = this.#page;
    if (!page?.room) return;
    await page.putBack();
    if (this.#isUp || page !== this.#page) return;
    this.#page = undefined;
    page.dispose();
  }
}

class TypedPage {
  readonly scroller: HTMLElement;
  readonly follow: ScrollFollow;
  /** How much of it the keyboard covers. */
  room = 0;
  /** The field is where the member can see it. */
  isInSight = true;
  /** Where it was when the member began to write. */
  readonly #before: number;
  readonly #ending = new AbortController();
  #shown: { readonly field: Field; readonly end: number } | undefined;

  constructor(scroller: HTMLElement) {
    this.scroller = scroller;
    this.follow = new ScrollFollow(scroller);
    this.#before = scroller.scrollTop;
    const { signal } = this.#ending;
    scroller.addEventListener('scroll', () => this.#look(), { passive: true, signal });
  }

  /** `end` is where the keyboard begins. */
  show(field: Field, line: Span, end: number): void {
    const { scroller } = this;
    this.#shown = { field, end };
    const { top, bottom } = scroller.getBoundingClientRect();
    this.room = Math.max(0, bottom - end);
    scroller.style.setProperty('--keyboard-room', `${this.room}px`);
    const bar = Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop) || 0;
    const view = { top: top + bar, bottom: Math.min(bottom, end) };
    const lineWithRoom = withRoom(line, aroundLine, field);
    const whole = withRoom(field.getBoundingClientRect(), aroundField, field);
    const all = {
      top: Math.min(whole.top, lineWithRoom.top),
      bottom: Math.max(whole.bottom, lineWithRoom.bottom),
    };
    const way = wayInto(view, heightOf(all) <= heightOf(view) ? all : lineWithRoom);
    if (way !== 0) void this.follow.toOffset(scroller.scrollTop + way, { force: true });
  }

  async putBack(): Promise<void> {
    const { scrollHeight, clientHeight } = this.scroller;
    const end = scrollHeight - clientHeight - this.room;
    await this.follow.toOffset(Math.min(this.#before, end), { force: true });
  }

  #look(): void {
    if (!this.#shown) return;
    const { field, end } = this.#shown;
    const { top, bottom } = field.getBoundingClientRect();
    this.isInSight = bottom > this.scroller.getBoundingClientRect().top && top < end;
  }

  dispose(): void {
    this.#ending.abort();
    this.scroller.style.removeProperty('--keyboard-room');
    this.follow.dispose();
  }
}

/** Where the cursor's line is, once a field that scrolls by itself shows it. */
function lineWithin(field: Field): Span {
  const line = cursorLineOf(field);
  if (field.scrollHeight <= field.clientHeight) return line;
  const before = field.scrollTop;
  field.scrollTop += wayInto(field.getBoundingClientRect(), withRoom(line, aroundLine, field));
  const moved = field.scrollTop - before;
  return { top: line.top - moved, bottom: line.bottom - moved };
}

function withRoom({ top, bottom }: Span, least: number, field: Field): Span {
  const { scrollMarginTop, scrollMarginBottom } = getComputedStyle(field);
  return {
    top: top - Math.max(least, Number.parseFloat(scrollMarginTop)),
    bottom: bottom + Math.max(least, Number.parseFloat(scrollMarginBottom)),
  };
}

/** How far to scroll for `part` to be in view, or at least its end. */
function wayInto(view: Span, part: Span): number {
  const below = part.bottom - view.bottom;
  if (below > 0 || heightOf(part) > heightOf(view)) return below;
  return Math.min(0, part.top - view.top);
}

const heightOf = ({ top, bottom }: Span) => bottom - top;

function isField(target: unknown): target is Field {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

/** What is still moving with the field in it: a sheet on its way up, for example. */
function movesAround(field: Element): readonly Promise<unknown>[] {
  const moves: Promise<unknown>[] = [];
  for (let at = field.parentElement; at; at = at.parentElement) {
    for (const { effect, playState, timeline, finished } of at.getAnimations()) {
      const ends = effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
      if (ends && playState === 'running' && timeline === document.timeline) moves.push(finished);
    }
  }
  return moves;
}
