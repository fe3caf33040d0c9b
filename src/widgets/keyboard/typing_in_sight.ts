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
 * gets the room to be scrolled above it in `--keyboard-room`, and returns to where it was when the keyboard goes. What
 * comes or goes above the field leaves it where it is. Where something else belongs in sight with the text, the field
 * has a larger `scroll-margin`.
 */
export class TypingInSight {
  readonly #metrics: Metrics;
  readonly #stop: Unsubscribe;
  readonly #ending = new AbortController();
  readonly #sizes = new ResizeObserver((changes) => {
    // Who has scrolled away from the field to read is not called back by what others do.
    if (!this.#page?.isInSight) return;
    const { scroller } = this.#page;
    const isHeld = this.#page.hold();
    // What else comes may have been scrolled into sight itself, such as what is wrong with the form.
    if (!isHeld || changes.some(({ target }) => target === scroller || isField(target))) {
      this.#showSoon();
    }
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
    // They change with whatever comes or goes above the field.
    if (scroller) for (const part of [scroller, ...scroller.children]) this.#sizes.observe(part);
    // From one field to the next, it is still the same writing.
    if (!this.#page?.room || this.#page.scroller !== scroller) {
      this.#page?.dispose();
      this.#page = scroller ? new TypedPage(scroller) : undefined;
    }
    this.#page?.enter(target);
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
    // What moves at this moment may have pushed the field already.
    this.#page?.hold();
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
    // The cursor may still be in the field: a tap there brings the keyboard back.
    this.#enter(document.activeElement);
  }
}

class TypedPage {
  readonly scroller: HTMLElement;
  readonly follow: ScrollFollow;
  /** How much of it the keyboard covers. */
  room = 0;
  /** The field is where the member can see it. */
  isInSight = true;
  /** Where it was when the keyboard came. */
  #before = 0;
  readonly #ending = new AbortController();
  #field: Field | undefined;
  /** Where the keyboard begins. */
  #end = Number.POSITIVE_INFINITY;
  /** Where the field was last, from the upper edge of the page, and how far that was scrolled. */
  #place = { top: 0, offset: 0 };

  constructor(scroller: HTMLElement) {
    this.scroller = scroller;
    this.follow = new ScrollFollow(scroller);
    const { signal } = this.#ending;
    const onScroll = () => {
      // Late news of what `hold` did: by now, the field may have been moved again.
      if (this.#isScrolled) this.#look();
    };
    scroller.addEventListener('scroll', onScroll, { passive: true, signal });
  }

  enter(field: Field): void {
    this.#field = field;
    this.#look();
  }

  /** Scrolls by as much as something above has moved the field; false where the page is on its way elsewhere. */
  hold(): boolean {
    if (!this.isInSight || this.#isScrolled) return false;
    const { top } = this.#place;
    this.#look();
    if (this.#place.top === top) return true;
    this.scroller.scrollTop += this.#place.top - top;
    this.#look();
    // A page scrolls by whole pixels: the rest is for the next time.
    if (Math.abs(this.#place.top - top) < 1) this.#place.top = top;
    return true;
  }

  /** `end` is where the keyboard begins. */
  show(field: Field, line: Span, end: number): void {
    const { scroller } = this;
    this.#end = end;
    if (this.room === 0) this.#before = scroller.scrollTop;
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

  /** The page was scrolled since the last look; one that has become shorter may have to go back. */
  get #isScrolled(): boolean {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    return scrollTop !== Math.min(this.#place.offset, scrollHeight - clientHeight);
  }

  #look(): void {
    if (!this.#field) return;
    const { scroller } = this;
    const { top, bottom } = this.#field.getBoundingClientRect();
    const page = scroller.getBoundingClientRect();
    this.isInSight = bottom > page.top && top < Math.min(page.bottom, this.#end);
    this.#place = { top: top - page.top, offset: scroller.scrollTop };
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
  const view = field.getBoundingClientRect();
  // A field of a single line has less.
  const room = Math.min(aroundLine, (heightOf(view) - heightOf(line)) / 2);
  field.scrollTop += wayInto(view, { top: line.top - room, bottom: line.bottom + room });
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
