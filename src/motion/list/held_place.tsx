import { Component, createRef, type ReactNode } from 'react';
import { scrollerOf } from '../scroll_follow';
import { keyOrderDiff } from './key_order_diff';
import { steadyKeys } from './list_motion_plan';

/** What a list scrolls in. */
interface HeldSlot {
  readonly scroller: HTMLElement | undefined;
  /** Where on screen its bars end: what is higher up lies under them. */
  readonly barBottom: number;
  /** `from`: where it stood before the browser followed something that moved. */
  jumpBy(distance: number, from?: number): void;
}

interface HeldPlaceProps {
  /** The keys of the rows, as for `ListFlip`; those with "~" are not held. */
  readonly order: readonly string[];
  /** Else the nearest scroller, under the bar that its `scroll-padding-top` tells of. */
  readonly slot?: HeldSlot;
  readonly className?: string;
  readonly children: ReactNode;
}

interface Anchor {
  readonly key: string;
  readonly top: number;
  /** How far the page is scrolled. */
  readonly offset: number | undefined;
}

/**
 * Keeps the row at the top of the screen where it is when others come or go above it. Inside a `ListFlip`, so that the
 * page has been scrolled before the glides are measured. A class, because only a class can read the old layout.
 */
export class HeldPlace extends Component<HeldPlaceProps> {
  readonly #list = createRef<HTMLDivElement>();

  override getSnapshotBeforeUpdate({ order: before }: HeldPlaceProps): Anchor | null {
    const { order } = this.props;
    if (keyOrderDiff(before, order).change === 'same') return null;
    const { barBottom: edge, scroller } = this.#slot;
    const rows = this.#rows();
    // Whoever sees the beginning sees what comes there.
    const [first] = rows;
    if (!first || first.getBoundingClientRect().top >= edge) return null;
    // Not one that moves among the others: they would follow it.
    const staying = steadyKeys(before, order);
    for (const row of rows) {
      const key = row.dataset.row ?? '';
      const { top, bottom } = row.getBoundingClientRect();
      if (bottom > edge && staying.has(key)) {
        return { key, top, offset: scroller?.scrollTop };
      }
    }
    return null;
  }

  override componentDidUpdate(_before: HeldPlaceProps, _state: unknown, anchor: Anchor | null) {
    const row = anchor && this.#rows().find(({ dataset }) => dataset.row === anchor.key);
    if (!row) return;
    this.#slot.jumpBy(row.getBoundingClientRect().top - anchor.top, anchor.offset);
  }

  override render() {
    const { className, children } = this.props;
    return (
      <div ref={this.#list} className={className}>
        {children}
      </div>
    );
  }

  get #slot(): HeldSlot {
    return this.props.slot ?? plainSlot(this.#list.current);
  }

  #rows(): HTMLElement[] {
    return [...(this.#list.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [])].filter(
      ({ dataset }) => !dataset.row?.startsWith('~'),
    );
  }
}

function plainSlot(list: HTMLElement | null): HeldSlot {
  const scroller = (list && scrollerOf(list)) ?? undefined;
  const top = scroller?.getBoundingClientRect().top ?? 0;
  const bar = scroller && Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop);
  return {
    scroller,
    barBottom: top + (bar || 0),
    jumpBy: (distance) => scroller?.scrollBy(0, distance),
  };
}
