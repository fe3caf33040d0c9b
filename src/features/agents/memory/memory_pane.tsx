/*
 * Decides what a paged list shows: its rows with a tail, a failure, a skeleton or an empty text.
 * It reads everything from the pages object and, on a retry or when the tail comes near the
 * screen, calls load() on it, whose notifications bring the next state back here. Both tabs use it
 * with their own rows as children.
 */
import type { ReactNode } from 'react';
import { useRead } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useLoadAtEnd } from '../../../motion/list/list_edges';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import { AgentCardsSkeleton } from '../agent_cards_skeleton';
import { type AgentMemoryTab, memoryFailureOf } from './memory_failure';
import type { AnyMemoryPages } from './memory_pages';
import styles from './memory_pane.module.css';

interface EmptyText {
  readonly icon: KelvoLineIconKind;
  readonly title: string;
  readonly text?: string;
}

interface PaneProps {
  tab: AgentMemoryTab;
  /** The same for as long as the view lives. */
  pages: AnyMemoryPages;
}

/** The rows of a tab and what follows them, or why there are none. */
export function MemoryPane({
  empty,
  children,
  ...pane
}: { empty: EmptyText; children: ReactNode } & PaneProps) {
  const { tab, pages } = pane;
  const isEmpty = useRead(pages, (pages) => pages.items.length === 0);
  const hasMore = useRead(pages, (pages) => pages.hasMore);
  const failure = useRead(pages, (pages) => pages.failure);
  // Rows come before failures: when a later page fails, what is there stays, and only the tail
  // tells of it.
  if (!isEmpty) {
    return (
      <ArriveFade>
        {children}
        <Tail {...pane} />
      </ArriveFade>
    );
  }
  // Compared with undefined, since a failure without a code is the empty string. The failure stays
  // set until a load succeeds, so this zone also stands during a retry.
  if (failure !== undefined) {
    const { icon, title, detail, neutral, final } = memoryFailureOf(failure, tab);
    return (
      <ContactsStateZone
        key={failure}
        failed={!neutral}
        icon={<KelvoLineIcon kind={icon} size={28} />}
        title={title}
        text={detail}
        top={56}
        onRetry={final ? undefined : () => pages.load()}
      />
    );
  }
  // No rows, no failure and more to come: the first answer is outstanding, or the last loaded row
  // was deleted and the next page is on its way.
  if (hasMore) return <AgentCardsSkeleton cards={[4, 3]} label="记忆加载中…" />;
  const { icon, ...texts } = empty;
  return <ContactsStateZone icon={<KelvoLineIcon kind={icon} size={28} />} {...texts} top={56} />;
}

const ends = { memory: '没有更多记忆了', diary: '没有更多治理记录了' };

/** Asks for the next page whenever it comes near the screen, also after a failure. */
function Tail({ tab, pages }: PaneProps) {
  const items = useRead(pages, (pages) => pages.items);
  const hasMore = useRead(pages, (pages) => pages.hasMore);
  const loading = useRead(pages, (pages) => pages.loading);
  const failure = useRead(pages, (pages) => pages.failure);
  // May fire as often as it likes: load() returns at once while a request is running.
  const tail = useLoadAtEnd(() => void pages.load(), { loaded: items, range: 200 });
  // The old failure is still set while the next request runs, so loading has to mask it. A failed
  // page leaves the cursor as it was: if the third page ends in RELAY_TIMEOUT, hasMore stays true,
  // the tail shows that line, and its retry asks for the third page again.
  const failed = failure !== undefined && !loading ? memoryFailureOf(failure, tab) : undefined;
  return (
    <div ref={tail} className={styles.tail}>
      {hasMore ? (
        <KelvoListTail
          failed={failed !== undefined}
          text={failed?.line}
          onRetry={failed?.final ? undefined : () => void pages.load()}
        />
      ) : (
        <p className={styles.end}>{ends[tab]}</p>
      )}
    </div>
  );
}
