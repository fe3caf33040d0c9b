import { startTransition, useLayoutEffect, useRef, useState } from 'react';
import type { ChatViewController } from '../model/chat_view_controller';
import styles from './list_block.module.css';
import { ListRow } from './list_row';
import type { ListShift } from './list_shift';
import type { RowBlock } from './row_blocks';

/** About what a row takes; it has its true height once it is built. */
export const usualHeight = 76;

/** Some rows of the list. They are built when they come near what is on screen, and then stay. */
export function ListBlock({
  block,
  chat,
  shift,
  needed,
}: {
  block: RowBlock;
  chat: ChatViewController;
  shift: ListShift;
  /** The rows must be there, wherever the list stands. */
  needed: boolean;
}) {
  const element = useRef<HTMLDivElement>(null);
  const [built, setBuilt] = useState(needed);
  if (needed && !built) setBuilt(true);
  useLayoutEffect(() => {
    const place = element.current;
    if (built || !place) return;
    const onChange = (event: Event) => {
      if ((event as ContentVisibilityAutoStateChangeEvent).skipped) return;
      if (isOnScreen(place)) setBuilt(true);
      // In slices between the frames, so that scrolling stays smooth.
      else startTransition(() => setBuilt(true));
    };
    place.addEventListener('contentvisibilityautostatechange', onChange);
    return () => place.removeEventListener('contentvisibilityautostatechange', onChange);
  }, [built]);
  const height = block.keys.length * usualHeight;
  // The browser takes a block that it has not laid out for one at the top of the list, and would hold on to it.
  const place = { height, overflowAnchor: 'none' } as const;
  return (
    <div
      ref={element}
      className={styles.block}
      data-needed={needed || undefined}
      style={built ? { containIntrinsicHeight: `auto ${height}px` } : place}
    >
      {built &&
        block.keys.map((key) => (
          <ListRow key={chat.viewIdOf(key)} rowKey={key} chat={chat} shift={shift} />
        ))}
    </div>
  );
}

/** Rather than just near. */
function isOnScreen(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return bottom > 0 && top < document.documentElement.clientHeight;
}
