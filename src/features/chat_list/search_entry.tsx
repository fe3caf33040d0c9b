import type { ValueListenable } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { Pressable } from '../../motion/pressable';
import type { ChatListDensity } from '../../widgets/chat_row/chat_list_density';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import styles from './search_entry.module.css';

/**
 * The way into the search. On pads it shows what is searched for in the pane beside the list, whose `query` is
 * undefined while it is closed.
 */
export function SearchEntry({
  query,
  density,
  onClick,
}: {
  query: ValueListenable<string | undefined>;
  density: ChatListDensity;
  onClick: () => void;
}) {
  const text = useValue(query);
  const iconOnly = density === 'avatar';
  return (
    <Pressable
      kind="chrome"
      className={styles.entry}
      aria-label="搜索"
      data-testid={iconOnly ? 'avatar-search-btn' : undefined}
      data-density={density}
      data-active={text !== undefined || undefined}
      onClick={onClick}
    >
      <span className={styles.box}>
        <KelvoLineIcon kind="search" size={iconOnly ? 18 : 17} />
        {!iconOnly && <span className={styles.text}>{text || '搜索'}</span>}
      </span>
    </Pressable>
  );
}
