import { ValueNotifier } from '../../../core/notifier';
import { ScrollFollow } from '../../../motion/scroll_follow';
import type { ProjectTab } from './project_tab';

/** The height of the bar with the tabs, which sticks under the top bar. */
export const viewBarHeight = 52;

/** The selected tab, and where the one scroller that all tabs share stands. */
export class ProjectTabSlot {
  readonly tab: ValueNotifier<ProjectTab>;
  /** The tabs' bar has reached the top bar. */
  readonly stuck = new ValueNotifier(false);
  #scroller: HTMLElement | undefined;
  #bar: HTMLElement | undefined;
  #follow: ScrollFollow | undefined;

  constructor(tab: ProjectTab) {
    this.tab = new ValueNotifier(tab);
  }

  /** For the page: its scroller and the bar in it, until the returned function is called. */
  attach(scroller: HTMLElement, bar: HTMLElement): () => void {
    const ending = new AbortController();
    this.#scroller = scroller;
    this.#bar = bar;
    this.#follow = new ScrollFollow(scroller);
    const sync = () => this.syncStuck();
    scroller.addEventListener('scroll', sync, { passive: true, signal: ending.signal });
    sync();
    return () => {
      ending.abort();
      this.#follow?.dispose();
      this.#scroller = this.#bar = this.#follow = undefined;
    };
  }

  set reduced(reduced: boolean) {
    if (this.#follow) this.#follow.reduced = reduced;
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
    // A new tab begins at its top under a stuck bar; a page scrolled less stays where it is.
    if (this.#scroller && this.#isStuck) this.#scroller.scrollTop = this.stickyOffset;
    this.tab.value = tab;
  }

  async scrollToContentTop(): Promise<void> {
    await this.#follow?.toOffset(this.stuck.value ? this.stickyOffset : 0, { force: true });
  }

  dispose(): void {
    this.tab.dispose();
    this.stuck.dispose();
  }

  get #isStuck(): boolean {
    return (this.#scroller?.scrollTop ?? 0) >= this.stickyOffset - 1;
  }
}
