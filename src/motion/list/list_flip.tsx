import { Component, createRef, type ReactNode } from 'react';
import type { Unsubscribe, ValueListenable } from '../../core/notifier';
import { useMotionReduce, useMuted } from '../motion_scope';
import * as MotionTokens from '../motion_tokens';
import { keyOrderDiff } from './key_order_diff';

type Keys = readonly string[];

/** Where a row is drawn, also in the middle of a glide, and how far down it belongs. */
interface Place {
  readonly drawn: DOMRect;
  readonly offset: number;
}

interface Glide {
  readonly motion: Animation;
  /** Rows that glide higher cover the others. */
  readonly height: number;
}

interface ListFlipProps {
  /** The keys of the rows, each of which carries its own as `data-row`. */
  order: Keys;
  /** Whether a change is to be followed; unless given, every change of the order is. */
  follows?: (before: Keys, after: Keys) => boolean;
  className?: string;
  children: ReactNode;
}

/**
 * Lets the rows of a list glide from where they are on screen to their new places. Rows that moved far or come
 * from out of sight fade in instead; new rows are left to what they are wrapped in. With `--lift` in its class,
 * that colour lies behind a row while it glides.
 */
export function ListFlip(props: ListFlipProps) {
  return <FlipList {...props} reduce={useMotionReduce()} muted={useMuted()} />;
}

const farAway = 7;

interface FlipListProps extends ListFlipProps {
  reduce: boolean;
  muted: ValueListenable<boolean>;
}

/** A class, because only a class can read the old layout in the moment before React changes it. */
class FlipList extends Component<FlipListProps> {
  readonly #list = createRef<HTMLDivElement>();
  readonly #glides = new Map<HTMLElement, Glide>();
  #unlisten: Unsubscribe | undefined;

  override componentDidMount(): void {
    this.#unlisten = this.props.muted.listen((mute) => mute && this.#stop());
  }

  override getSnapshotBeforeUpdate({ order: before }: ListFlipProps): Map<string, Place> | null {
    const { order, reduce, muted, follows = orderChanged } = this.props;
    if (reduce || muted.value || before === order || !follows(before, order)) return null;
    return new Map(
      this.#rows().map(([key, row]) => {
        return [key, { drawn: row.getBoundingClientRect(), offset: row.offsetTop }];
      }),
    );
  }

  override componentDidUpdate(
    { order: before }: ListFlipProps,
    _state: unknown,
    old: Map<string, Place> | null,
  ): void {
    if (this.props.reduce) this.#stop();
    if (old) this.#play(before, old);
  }

  override componentWillUnmount(): void {
    this.#unlisten?.();
    this.#stop();
  }

  override render() {
    const { className, children } = this.props;
    return (
      <div
        ref={this.#list}
        className={className}
        style={{ overflowAnchor: 'none', isolation: 'isolate' }}
      >
        {children}
      </div>
    );
  }

  #play(before: Keys, old: Map<string, Place>): void {
    // A change elsewhere in the list does not hold up the rows that are on their way.
    const rows = this.#rows().filter(
      ([key, row]) => !this.#glides.has(row) || row.offsetTop !== old.get(key)?.offset,
    );
    const heights = new Map(rows.map(([, row]) => [row, this.#glides.get(row)?.height ?? 0]));
    for (const [, row] of rows) {
      this.#glides.get(row)?.motion.cancel();
      this.#glides.delete(row);
    }
    const oldIndex = new Map(before.map((key, index) => [key, index]));
    const newIndex = new Map(this.props.order.map((key, index) => [key, index]));
    const lift =
      this.#list.current && getComputedStyle(this.#list.current).getPropertyValue('--lift');
    const behind = lift ? { backgroundColor: 'var(--lift)' } : {};
    // All places are read before the first row is moved.
    const moves = rows.map(([key, row]) => {
      const from = oldIndex.get(key);
      const to = newIndex.get(key);
      if (from === undefined || to === undefined) return undefined;
      const now = row.getBoundingClientRect();
      const then = old.get(key)?.drawn;
      const wasSeen = then !== undefined && onScreen(then);
      if (!wasSeen && !onScreen(now)) return undefined;
      if (!wasSeen || Math.abs(from - to) >= farAway) {
        return { row, height: 0, frames: [{ opacity: 0, translate: '0 -6px' }, {}] };
      }
      const distance = then.top - now.top;
      if (Math.abs(distance) < 1) return undefined;
      // Who goes furthest is in sight all the way, where the rows are positioned, also when others overtake it.
      const height = Math.max(Math.abs(from - to), heights.get(row) ?? 0);
      const look = { zIndex: height, ...behind };
      return {
        row,
        height,
        frames: [
          { translate: `0 ${distance}px`, ...look },
          { translate: '0 0', ...look },
        ],
      };
    });
    for (const { row, height, frames } of moves.filter((move) => move !== undefined)) {
      const motion = row.animate(frames, {
        duration: MotionTokens.base,
        easing: MotionTokens.quint.css,
      });
      motion.onfinish = () => this.#glides.delete(row);
      this.#glides.set(row, { motion, height });
    }
  }

  #stop(): void {
    for (const { motion } of this.#glides.values()) motion.cancel();
    this.#glides.clear();
  }

  #rows(): [key: string, row: HTMLElement][] {
    const rows = this.#list.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [];
    return [...rows].map((row) => [row.dataset.row ?? '', row]);
  }
}

function orderChanged(before: Keys, after: Keys): boolean {
  return keyOrderDiff(before, after).change !== 'same';
}

function onScreen({ top, bottom }: DOMRect): boolean {
  return bottom > 0 && top < document.documentElement.clientHeight;
}
