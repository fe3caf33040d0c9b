import { spring } from '../../../motion/motion_tokens';
import type { ChatListDensity } from '../../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { AvatarPicture } from '../../../widgets/chat_row/group_mosaic';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import type { KelvoContextMenu } from '../../../widgets/overlays/context_menu/context_menu_view';
import { IdentityCard } from './identity_card';
import { actionLooksOf, type ChatRowMenuAction } from './row_action_looks';

/** The long-press menu of a conversation, under a card that tells which one it is. */
export function chatRowMenu(
  row: ChatRowVm,
  {
    lift,
    density,
    picture,
  }: {
    lift: ContextMenuLift;
    density: ChatListDensity;
    picture?: AvatarPicture;
  },
): KelvoContextMenu<ChatRowMenuAction> {
  const { mute, pin, delete: remove } = actionLooksOf(row);
  return {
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
  };
}
