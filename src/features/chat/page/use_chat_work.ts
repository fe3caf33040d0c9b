/*
 * Gives the page a function that opens the view of the agent's work, as a drawer on a wide frame
 * or else on the page's own stack. Everything is read at the moment of the call, so it follows the
 * header and the screen as they are then.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { usePageStack, useRootStack } from '../../../motion/pages/page_context';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { openWorkDrawer, openWorkStatus } from '../../work/open';
import type { OpenConversation } from './open_conversation';

/** Shows the member's own agent, with whom the chat is, at work. */
export function useChatWork(conversation: OpenConversation): () => void {
  const stack = usePageStack();
  const rootStack = useRootStack();
  const { metrics } = useOverlayHost();
  return () => {
    const { chat, channelId } = conversation;
    const { peerId } = chat;
    // Does nothing until the header is known, or when the chat has no single peer.
    if (!chat.header.value?.isMyAgent || peerId === undefined) return;
    const agentName = chat.displayNameOf(peerId);
    const agent = { agentId: peerId, agentName, channelId, canStop: true };
    if (overlayFrameOf(metrics.value).pad) {
      openWorkDrawer(rootStack, agent).catch(() =>
        conversation.hint(KelvoApiError.noReply().error),
      );
    } else {
      openWorkStatus(stack, agent);
    }
  };
}
