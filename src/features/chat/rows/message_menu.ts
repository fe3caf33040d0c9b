/*
 * Connects the long press on a message with the actions behind its menu. The hook gathers page,
 * overlays and data services while rendering and returns an async function that asks the chat
 * which actions apply, shows them, and awaits a choice. A fresh `MessageActions` then runs the
 * chosen one, with recalls and forwarding wired up for this message.
 */
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { deriveCacheKey } from '../../../data/media/attachment_key';
import * as Forwards from '../../../data/messages/forwards';
import { messageRecalls } from '../../../data/messages/message_recalls';
import * as MotionTokens from '../../../motion/motion_tokens';
import { useRootStack } from '../../../motion/pages/page_context';
import type { Message } from '../../../protocol/message';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import type { ContextMenuLift } from '../../../widgets/overlays/context_menu/context_menu_lift';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { forwardMessage } from '../../share_in/open';
import { useChatPage } from '../chat_page_seam';
import type { ChatMessageAction } from '../model/chat_message_menu_rule';
import { messageKeyOf } from '../model/chat_row_list';
import { MessageActions } from './message_actions';
import type { ChatOfRows } from './message_views';

/**
 * Keyed by the full action type, so a new action without a label and icon does not compile.
 */
const looks: Readonly<Record<ChatMessageAction, { label: string; icon: KelvoLineIconKind }>> = {
  copy: { label: '复制', icon: 'copy' },
  quote: { label: '引用回复', icon: 'reply' },
  forward: { label: '转发', icon: 'forward' },
  recall: { label: '撤回', icon: 'undo' },
  rollback: { label: '回滚到此处', icon: 'history' },
  saveToAlbum: { label: '保存到相册', icon: 'imgdown' },
  share: { label: '分享', icon: 'share' },
  saveAs: { label: '另存为', icon: 'fdown' },
  open: { label: '打开', icon: 'open' },
  delete: { label: '删除', icon: 'trash' },
};

/** Opens the menu of a message that was pressed long, and does what the member chooses. */
export function useMessageMenu(chat: ChatOfRows) {
  // All hooks are called here because the returned function runs later, outside rendering, where
  // hooks are not allowed.
  const page = useChatPage();
  const overlays = useOverlays();
  const stack = useRootStack();
  const { metrics } = useOverlayHost();
  const client = useProvider(DataProviders.restClient);
  const messages = useProvider(DataProviders.messageRepository);
  const forwards = useProvider(Forwards.forwards);
  const cache = useProvider(DataProviders.attachmentCache);

  return async (message: Message, lift: ContextMenuLift) => {
    const mine = message.senderId === chat.memberId;
    // Tells only that a cache key can be derived from the url, not that the file is on the device;
    // `MessageActions` fetches it when needed.
    const mediaReady = deriveCacheKey(message.media?.url ?? '') !== undefined;
    const groups = chat.menuGroupsFor(message, mediaReady);
    // Stands before the vibration, so a message without actions gives no sign at all.
    if (groups.length === 0) return;
    // Called optionally because not every browser has `vibrate`.
    navigator.vibrate?.(10);
    const action = await overlays.showContextMenu({
      lift,
      items: groups.map((group) => group.map(itemOf)),
      growth: { from: 0.6, curve: MotionTokens.quint },
      side: {
        alignRight: mine,
        besideGap: overlayFrameOf(metrics.value).pad ? 12 : undefined,
      },
    });
    // Closing the menu without a choice ends here.
    if (!action) return;
    const { clipboard } = navigator;
    // The parameter hides the outer `message` on purpose of use: what gets forwarded is the
    // message handed to `run`, which may be newer than the one pressed.
    const forward = (message: Message) =>
      forwardMessage(stack, {
        message,
        // Runs once `forwardMessage` supplies a channel; until then nothing is forwarded.
        forward: (channelId) => forwards.make({ message, channelId }),
      });
    const recalls = messageRecalls({ client, messages, memberId: chat.memberId });
    await new MessageActions({ chat, page, overlays, recalls, cache, clipboard, forward }).run(
      action,
      // An answer may have grown under the open menu.
      chat.messageRows.messageOf(messageKeyOf(message.id)) ?? message,
    );
  };
}

/**
 * Turns an action into a menu item whose `value` is what `showContextMenu` gives back. Rollback
 * and delete are marked destructive, recall is not.
 */
function itemOf(action: ChatMessageAction) {
  return {
    value: action,
    ...looks[action],
    destructive: action === 'rollback' || action === 'delete',
  };
}
