/*
 * Draws a row of filters that scrolls sideways. The chosen values come from search.filters; the
 * pickers of useFilterSheets are given the same search, while clearing the day goes straight to
 * search.narrow. One effect scrolls the row to its end when a day appears, and useSideFades sets
 * attributes on the row as its scroll position or sizes change.
 */
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon, type ChatIconKind } from '../../../widgets/icons/chat_icon';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { ChatSearch } from '../model/chat_search';
import styles from './filter_bar.module.css';
import { TypeControl } from './type_control';
import { useFilterSheets } from './use_filter_sheets';

/** Narrows the search in a chat: by the kind of message, in groups by who wrote it, and by the day. */
export function FilterBar({
  search,
  channelId,
  inPane,
}: {
  search: ChatSearch;
  channelId: string;
  inPane: boolean;
}) {
  const row = useRef<HTMLDivElement>(null);
  useSideFades(row);
  const channels = useProvider(DataProviders.channelRepository);
  // A channel that isn't known doesn't count as a group, so the sender's button stays away until a
  // row change shows otherwise.
  const isGroup = useRead(
    channels.rowChanges,
    () => channels.channelOf(channelId)?.channelType === 'group',
  );
  const { sender, day } = useValue(search.filters);
  const { pickSender, pickDay } = useFilterSheets(search, channelId, inPane);
  const reduce = useMotionReduce();
  // A boolean, so that going from one day to another doesn't run the effect below again.
  const hasDay = day !== undefined;
  useEffect(() => {
    if (!hasDay || !row.current) return;
    // What clears the day stands at the end, for which a phone may have no room.
    const { scrollWidth: left } = row.current;
    // The full width is further than the row can go, and the browser stops at the end: with 420 of
    // content in 360 of room, 420 is asked for and 60 reached.
    row.current.scrollTo({ left, behavior: reduce ? 'instant' : 'smooth' });
  }, [hasDay, reduce]);
  return (
    <div ref={row} className={styles.bar}>
      <TypeControl search={search} />
      {isGroup && (
        <FilterButton icon="user" active={sender !== undefined} onClick={pickSender}>
          {sender?.name ?? '成员'}
        </FilterButton>
      )}
      <FilterButton
        icon="calendar"
        active={day !== undefined}
        onClick={pickDay}
        onClear={day && (() => search.narrow({ day: undefined }))}
      >
        {day ? `${day.getMonth() + 1}月${day.getDate()}日` : '日期'}
      </FilterButton>
    </div>
  );
}

function FilterButton({
  icon,
  active,
  onClick,
  onClear,
  children: label,
}: {
  icon: ChatIconKind;
  active: boolean;
  onClick: (anchor: DOMRect) => void;
  /**
   * When given, a cross takes the arrow's place. The button that clears stands beside the
   * Pressable, not inside it, so a tap on it doesn't open the picker as well.
   */
  onClear?: () => void;
  children: ReactNode;
}) {
  return (
    <div className={styles.filter}>
      <Pressable
        kind="text"
        className={styles.button}
        data-active={active || undefined}
        data-clearable={onClear && true}
        onClick={({ currentTarget }) => onClick(currentTarget.getBoundingClientRect())}
      >
        <span className={styles.icon}>
          <ChatIcon kind={icon} size={16} />
        </span>
        {label}
        {onClear ? (
          <span className={styles.cross}>
            <KelvoLineIcon kind="x" size={12} />
          </span>
        ) : (
          <span className={styles.icon} data-arrow>
            <KelvoLineIcon kind="down" size={14} />
          </span>
        )}
      </Pressable>
      {onClear && (
        <button
          type="button"
          className={styles.clear}
          aria-label="清除日期"
          data-testid="chat-search-date-clear"
          onClick={onClear}
        />
      )}
    </div>
  );
}

/** Marks the ends beyond which there is more to scroll to. */
function useSideFades(element: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const row = element.current;
    if (!row) return;
    const update = () => {
      // With 420 of content in 360 there is room for 60: at 0 only the end is marked, at 30 both,
      // at 59 only the start. The margin of 2 allows for fractional scroll positions.
      const room = row.scrollWidth - row.clientWidth;
      row.toggleAttribute('data-more-before', row.scrollLeft > 2);
      row.toggleAttribute('data-more-after', room > 1 && row.scrollLeft < room - 2);
    };
    const sizes = new ResizeObserver(update);
    // The children are watched too, as a longer label widens the content without resizing the row.
    // Observing also reports once at the start, which sets the first marks.
    for (const part of [row, ...row.children]) sizes.observe(part);
    row.addEventListener('scroll', update, { passive: true });
    return () => {
      sizes.disconnect();
      row.removeEventListener('scroll', update);
    };
  }, [element]);
}
