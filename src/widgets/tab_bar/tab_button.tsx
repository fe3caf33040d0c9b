import type { ComponentProps } from 'react';
import { useValue } from '../../core/use_value';
import { Pressable } from '../../motion/pressable';
import { KelvoTabBadge } from '../icons/tab_badge';
import { KelvoTabIcon } from '../icons/tab_icon';
import { ProjectRunGlow } from './run_glow';
import { glowOf, spokenOf, type TabBarItem } from './tab_bar_item';
import styles from './tab_button.module.css';

/** A place in a tab bar. Its class says how large it is, and where `data-part` "badge" and "glow" stand. */
export function TabButton({
  item,
  selected,
  iconSize,
  labelled = false,
  compactBadge,
  spoken,
  className = '',
  ...button
}: {
  item: TabBarItem;
  selected: boolean;
  iconSize: number;
  /** Shows the label; it is spoken in any case. */
  labelled?: boolean;
  compactBadge?: boolean;
  /** What a screen reader says; the item's own words when absent. */
  spoken?: string;
} & ComponentProps<'button'>) {
  const own = useValue(spokenOf(item)) ?? item.label;
  return (
    <Pressable
      {...button}
      kind="chrome"
      aria-label={spoken ?? own}
      className={`${styles.tab} ${className}`}
      aria-current={selected ? 'page' : undefined}
    >
      <KelvoTabIcon kind={item.icon} size={iconSize} selected={selected} />
      {labelled && <span data-part="label">{item.label}</span>}
      {item.glow && (
        <span data-part="glow">
          <ProjectRunGlow running={glowOf(item)} />
        </span>
      )}
      {item.badge && (
        <span data-part="badge">
          <KelvoTabBadge {...item.badge} compact={compactBadge} />
        </span>
      )}
    </Pressable>
  );
}
