/*
 * Builds the menu for one row and hands it to the overlays, with `IdentityCard` as its header.
 * Labels and icons come from `actionLooksOf`, and the value of each item is the name of its
 * action. Nothing is carried out here: the promise gives the choice, and the caller has to act on
 * it.
 */
import { spring } from '../../../motion/motion_tokens';
import type { PageStack } from '../../../motion/pages/page_stack';
import type { ChatListDensity } from '../../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import { KelvoOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { OverlayHost } from '../../../widgets/overlays/overlay_context';
import { IdentityCard } from './identity_card';
import { actionLooksOf, type ChatRowMenuAction } from './row_action_looks';

/** Opens the long-press menu of a conversation, under a card that tells which one it is. */
export function showRowMenu(
  row: ChatRowVm,
  {
    stack,
    metrics,
    lift,
    density,
    picture,
  }: {
    stack: PageStack;
    metrics: OverlayHost['metrics'];
    lift: ContextMenuLift;
    density: ChatListDensity;
    picture?: AvatarPicture;
  },
): Promise<ChatRowMenuAction | undefined> {
  // `delete` is a reserved word and cannot name a variable, hence `remove`.
  const { mute, pin, delete: remove } = actionLooksOf(row);
  // The inner arrays are groups, which sets deleting apart from the other two. For a muted row
  // that is not pinned, the first group reads 取消免打扰 and 置顶. Only the avatar density asks for a
  // place beside the row.
  return new KelvoOverlays(stack, metrics).showContextMenu<ChatRowMenuAction>({
    lift,
    items: [
      [
        { value: 'mute', ...mute },
        { value: 'pin', ...pin },
      ],
      [{ value: 'delete', ...remove, destructive: true }],
    ],
    growth: { from: 0.92, curve: spring },
    side: density === 'avatar' ? { besideGap: 8 } : {},
    glassKind: 'thick',
    header: <IdentityCard row={row} picture={picture} />,
    rowDivider: true,
  });
}
