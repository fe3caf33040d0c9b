import { ValueNotifier } from '../../../core/notifier';

/** `gone`: hidden at once, with whatever it belonged to. */
export type ToolbarFloatState = 'shown' | 'hidden' | 'gone';

/** How far the member has to scroll one way before it counts. */
const enough = 8;

/** Where a scrolled page stands. */
export interface ScrollPlace {
  readonly offset: number;
  /** Of the tasks, on screen. */
  readonly top: number;
}

/** Whether the toolbar floats over tasks that have been scrolled: it comes when the member scrolls back up. */
export class ToolbarFloat {
  readonly state = new ValueNotifier<ToolbarFloatState>('gone');
  #place: ScrollPlace = { offset: 0, top: 0 };
  #run = 0;

  /** `isAway`: the toolbar itself is out of sight. */
  onScroll(place: ScrollPlace, isAway: boolean): void {
    const delta = scrolled(this.#place, place);
    this.#place = place;
    if (!isAway) {
      this.#run = 0;
      this.#hide();
      return;
    }
    this.#run = Math.sign(delta) === Math.sign(this.#run) ? this.#run + delta : delta;
    if (this.#run < -enough) this.state.value = 'shown';
    if (this.#run > enough) this.#hide();
  }

  /** Other tasks are shown. */
  leave(): void {
    this.#run = 0;
    this.state.value = 'gone';
  }

  #hide(): void {
    if (this.state.value === 'shown') this.state.value = 'hidden';
  }

  dispose(): void {
    this.state.dispose();
  }
}

/** What grows or shrinks above the tasks moves either them or the offset; only scrolling moves both. */
function scrolled(from: ScrollPlace, to: ScrollPlace): number {
  const byOffset = to.offset - from.offset;
  const byTop = from.top - to.top;
  if (Math.sign(byOffset) !== Math.sign(byTop)) return 0;
  return Math.abs(byOffset) < Math.abs(byTop) ? byOffset : byTop;
}
