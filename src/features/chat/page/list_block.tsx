import { useBuiltNear } from '../../../motion/list/use_built_near';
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
  const { place, built } = useBuiltNear(needed);
  const height = block.keys.length * usualHeight;
  // The browser takes a block that it has not laid out for one at the top of the list, and would hold on to it.
  const unbuilt = { height, overflowAnchor: 'none' } as const;
  return (
    <div
      ref={place}
      className={styles.block}
      data-needed={needed || undefined}
      style={built ? { containIntrinsicHeight: `auto ${height}px` } : unbuilt}
    >
      {built &&
        block.keys.map((key) => (
          <ListRow key={chat.viewIdOf(key)} rowKey={key} chat={chat} shift={shift} />
        ))}
    </div>
  );
}
