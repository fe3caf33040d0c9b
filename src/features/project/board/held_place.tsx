import { Component, createRef, type ReactNode } from 'react';
import { keyOrderDiff } from '../../../motion/list/key_order_diff';
import { steadyKeys } from '../../../motion/list/list_motion_plan';
import type { ProjectTabSlot } from '../detail/project_tab_slot';

interface HeldPlaceProps {
  /** The keys of the rows, as for `ListFlip`; those with "~" are not tasks. */
  readonly order: readonly string[];
  readonly slot: Pick<ProjectTabSlot, 'jumpBy' | 'barBottom' | 'scroller'>;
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
 * Keeps the task at the top of the screen where it is when others come or go above it. Inside a `ListFlip`, so that the
 * page has been scrolled before the glides are measured. A class, because only a class can read the old layout.
 */
export class HeldPlace extends Component<HeldPlaceProps> {
  readonly #list = createRef<HTMLDivElement>();

  override getSnapshotBeforeUpdate({ order: before }: HeldPlaceProps): Anchor | null {
    const { order, slot } = this.props;
    if (keyOrderDiff(before, order).change === 'same') return null;
    const edge = slot.barBottom;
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
        return { key, top, offset: slot.scroller?.scrollTop };
      }
    }
    return null;
  }

  override componentDidUpdate(_before: HeldPlaceProps, _state: unknown, anchor: Anchor | null) {
    const row = anchor && this.#rows().find(({ dataset }) => dataset.row === anchor.key);
    if (!row) return;
    this.props.slot.jumpBy(row.getBoundingClientRect().top - anchor.top, anchor.offset);
  }

  override render() {
    const { className, children } = this.props;
    return (
      <div ref={this.#list} className={className}>
        {children}
      </div>
    );
  }

  #rows(): HTMLElement[] {
    return [...(this.#list.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [])].filter(
      ({ dataset }) => !dataset.row?.startsWith('~'),
    );
  }
}
