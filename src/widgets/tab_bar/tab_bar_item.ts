import type { Listenable, ValueListenable } from '../../core/notifier';
import type { KelvoTabIconKind } from '../icons/tab_icon';

/** One of the places that the tab bars lead to, and what is new there. */
export interface TabBarItem {
  readonly icon: KelvoTabIconKind;
  readonly label: string;
  /** How much waits there for the member. */
  readonly badge?: { readonly changes: Listenable; readonly count: () => number };
  /** What the badge counts, where a screen reader says it. */
  readonly counted?: string;
  /** Something is at work there. */
  readonly glow?: ValueListenable<boolean>;
  /** What a screen reader says in place of the label. */
  readonly spoken?: ValueListenable<string>;
}

export interface TabBarProps {
  /** The same array as long as the places are the same. */
  readonly items: readonly TabBarItem[];
  /** The index of the place that is shown. */
  readonly current: number;
  readonly onTap: (index: number) => void;
}

const silent: ValueListenable<undefined> = { value: undefined, listen: () => () => {} };

export const glowOf = (item: TabBarItem) => item.glow ?? silent;
export const spokenOf = (item: TabBarItem) => item.spoken ?? silent;
export const newsOf = (item: TabBarItem) => item.badge?.changes ?? silent;
export const countOf = (item: TabBarItem) => item.badge?.count() ?? 0;
