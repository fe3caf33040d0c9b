import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';

/** What can be done to a conversation in the list: behind the row on phones, in its menu on pads. */
export type ChatRowMenuAction = 'mute' | 'pin' | 'delete';

interface ActionLook {
  readonly label: string;
  readonly icon: KelvoLineIconKind;
}

export function actionLooksOf(row: ChatRowVm): Readonly<Record<ChatRowMenuAction, ActionLook>> {
  return {
    mute: row.muted ? { label: '取消免打扰', icon: 'bell' } : { label: '免打扰', icon: 'bellOff' },
    pin: row.pinned ? { label: '取消置顶', icon: 'pinOff' } : { label: '置顶', icon: 'pin' },
    delete: { label: '删除', icon: 'trash' },
  };
}
