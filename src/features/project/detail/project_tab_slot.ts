import { afterFrame } from '../../../core/after_frame';
import { ValueNotifier } from '../../../core/notifier';
import { ScrollFollow } from '../../../motion/scroll_follow';
import type { ProjectTab } from './project_tab';

/** The selected tab, and where the one scroller that all tabs share stands. */
export class ProjectTabSlot {
  readonly tab: ValueNotifier<ProjectTab>;
  /** The tabs' bar has reached the top bar. */
  readonly stuck = new ValueNotifier(false);
  /** How far the page has been moved other than by scrolling. */
  jumped = 0;
  #scroller: HTMLElement | undefined;
  #bar: HTMLElement | undefined;
  #follow: ScrollFollow | undefined;

  constructor(tab: ProjectTab) {
    this.tab = new ValueNotifier(tab);
  }

  /** For the page: the bar, right under the head in its scroller, until the returned function is called. */
  attach(bar: HTMLElement): () => void {
    const scroller = bar.parentElement;
    if (!scroller) return () => {};
    const ending = new AbortController();
    this.#scroller = scroller;
    this.#bar = bar;
    this.#follow = new ScrollFollow(scroller);
    const sync = () => this.syncStuck();
    scroller.addEventListener('scroll', sync, { passive: true, signal: ending.signal });
    // It tells of the first size too.
    const sizes = new ResizeObserver(sync);
    if (bar.previousElementSibling) sizes.observe(bar.previousElementSibling);
    return () => {
      ending.abort();
      sizes.disconnect();
      this.#follow?.dispose();
      this.#scroller = this.#bar = this.#follow = undefined;
    };
  }

  set reduced(reduced: boolean) {
    if (this.#follow) this.#follow.reduced = reduced;
  }

  /** What the page scrolls in, once it is there. */
  get scroller(): HTMLElement | undefined {
    return this.#scroller;
  }

  /** How far the page is scrolled once the bar sticks. */
  get stickyOffset(): number {
    const stickyTop = this.#bar ? Number.parseFloat(getComputedStyle(this.#bar).top) || 0 : 0;
    const head = this.#bar?.previousElementSibling;
    if (!(head instanceof HTMLElement)) return 0;
    return Math.max(0, head.offsetTop + head.offsetHeight - stickyTop);
  }

  syncStuck(): void {
    this.stuck.value = this.#scroller !== undefined && this.#isStuck;
  }

  /** A tap on the selected tab goes back to its beginning. */
  select(tab: ProjectTab): void {
    if (tab === this.tab.value) {
      void this.scrollToContentTop();
      return;
    }
    this.beginAnew();
    this.tab.value = tab;
  }

  /** Other content begins at its top under a stuck bar; a page scrolled less stays where it is. */
  beginAnew(): void {
    if (this.#scroller && this.#isStuck) this.#scroller.scrollTop = this.stickyOffset;
  }

  async scrollToContentTop(): Promise<void> {
    await this.#follow?.toOffset(this.stuck.value ? this.stickyOffset : 0, { force: true });
  }

  /** `from`: where the page stood before the browser followed something that moved. */
  jumpBy(distance: number, from = this.#scroller?.scrollTop ?? 0): void {
    if (!this.#scroller) return;
    this.#scroller.scrollTop += distance;
    this.jumped += this.#scroller.scrollTop - from;
  }

  /** Where the tabs' bar ends on screen: what is higher up lies under it. */
  get barBottom(): number {
    return this.#bar?.getBoundingClientRect().bottom ?? 0;
  }

  /** Scrolls something in the tab into sight; `headHeight` is that of the heading which sticks over it. */
  async reveal(target: Element, headHeight = 0): Promise<void> {
    // What was far away only gets its true height once it comes near, in the second frame from then.
    for (let tries = 0; tries < 3; tries += 1) {
      const scroller = this.#scroller;
      if (!scroller || !target.isConnected) return;
      const view = scroller.getBoundingClientRect();
      const { top, height } = target.getBoundingClientRect();
      const from = this.barBottom + headHeight;
      if (top >= from && top + height <= view.bottom) return;
      const room = Math.max(0, view.bottom - from - height);
      const to = scroller.scrollTop + top - from - room / 2;
      await this.#follow?.toOffset(to, { force: true });
      await painted();
      await painted();
    }
  }

  dispose(): void {
    this.tab.dispose();
    this.stuck.dispose();
  }

  get #isStuck(): boolean {
    return (this.#scroller?.scrollTop ?? 0) >= this.stickyOffset - 1;
  }
}

const painted = () => new Promise<void>((resolve) => void afterFrame(resolve));
