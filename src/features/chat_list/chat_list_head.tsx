import type { ReactNode } from 'react';
import type { ValueListenable } from '../../core/notifier';
import type { ChatListDensity } from '../../widgets/chat_row/chat_list_density';
import styles from './chat_list_head.module.css';
import { SearchEntry } from './search_entry';

interface HeadProps {
  density: ChatListDensity;
  query: ValueListenable<string | undefined>;
  onSearch: () => void;
}

/** What the list begins with: its title, where there is room for one, and the search. */
export function ChatListHead({ density, query, onSearch }: HeadProps) {
  return (
    <header className={styles.head} data-density={density}>
      {density === 'full' && <h1 className={styles.title}>消息</h1>}
      <SearchEntry query={query} density={density} onClick={onSearch} />
    </header>
  );
}

/** On a phone on its side, title and search stand in one line that does not scroll. */
export function LandscapeHead({ query, onSearch }: Pick<HeadProps, 'query' | 'onSearch'>) {
  return (
    <header className={styles.landscape} data-testid="chat-list-compact-head">
      <h1>消息</h1>
      <div className={styles.landscapeSearch}>
        <SearchEntry query={query} density="full" onClick={onSearch} />
      </div>
    </header>
  );
}

/** The bar over the list. Its title comes once the large one has scrolled away. */
export function ChatListBar({
  density,
  collapsed,
  children,
}: {
  density: ChatListDensity;
  collapsed: boolean;
  children: ReactNode;
}) {
  return (
    <div className={styles.bar} data-density={density} data-collapsed={collapsed || undefined}>
      {density !== 'avatar' && (
        <span className={styles.barTitle} aria-hidden={density === 'full'}>
          消息
        </span>
      )}
      {children}
    </div>
  );
}
