/*
 * Wraps the plain chat row in its gestures, from the inside out: the tap on the row itself, then
 * the long press, then the swipe. Swipe buttons and the delete button beside the content both
 * report through `onAction`, and the long press through `onMenu`. Nothing is changed here, so the
 * effect of an action is up to the parent.
 */
import type { ValueNotifier } from '../../../core/notifier';
import { Pressable } from '../../../motion/pressable';
import type { ChatListDensity } from '../../../widgets/chat_row/chat_list_density';
import { KelvoChatRow } from '../../../widgets/chat_row/chat_row';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import { KelvoContextMenuPress } from '../../../widgets/overlays/context_menu/context_menu_press';
import { SwipeReveal } from '../../../widgets/rows/swipe_reveal';
import styles from '../../../widgets/rows/swipe_reveal.module.css';
import { UnseenAction } from '../../../widgets/rows/unseen_action';
import { actionLooksOf, type ChatRowMenuAction } from './row_action_looks';

/**
 * The order of the buttons from first to last. Each name also picks the look and the style class
 * of its button.
 */
const actions: readonly ChatRowMenuAction[] = ['mute', 'pin', 'delete'];

/** One row of the list: a tap opens it, a swipe shows its actions, and a long press its menu. */
export function ChatListSwipeRow({
  row,
  density,
  openSwipe,
  picture,
  onTap,
  onAction,
  onMenu,
}: {
  row: ChatRowVm;
  /** Only full rows can be swiped. */
  density: ChatListDensity;
  /**
   * Holds one row key or none, so of the rows that share it no two can be the open one.
   */
  openSwipe: ValueNotifier<string | undefined>;
  picture?: AvatarPicture;
  onTap: () => void;
  onAction: (action: ChatRowMenuAction) => void;
  onMenu?: (lift: ContextMenuLift) => void;
}) {
  const view = <KelvoChatRow vm={row} density={density} picture={picture} onClick={onTap} />;
  // Without `onMenu` the row is not wrapped at all, and a long press has no handler here.
  const content = onMenu ? (
    <KelvoContextMenuPress onOpen={onMenu}>{view}</KelvoContextMenuPress>
  ) : (
    view
  );
  // The other densities end here, without swipe buttons and without the extra delete button. Their
  // actions are reached through the menu, if there is one.
  if (density !== 'full') return content;

  const looks = actionLooksOf(row);
  return (
    <SwipeReveal
      rowKey={row.key}
      openSwipe={openSwipe}
      actions={(close) =>
        actions.map((action) => (
          <Pressable
            key={action}
            kind="chrome"
            className={`${styles.action} ${styles[action]}`}
            onClick={() => {
              // Closing comes first, because the action may take this row out of the list.
              close();
              onAction(action);
            }}
          >
            <KelvoLineIcon kind={looks[action].icon} size={22} />
            {looks[action].label}
          </Pressable>
        ))
      }
    >
      {content}
      <UnseenAction onClick={() => onAction('delete')}>删除这个会话</UnseenAction>
    </SwipeReveal>
  );
}
