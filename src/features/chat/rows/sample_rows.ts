/*
 * Builds message view models and a chat object out of fixed values, so that rows can be drawn
 * without a real chat. Each builder sets defaults and spreads the caller's overrides last, so a
 * test names only what it cares about.
 */
import { ValueNotifier } from '../../../core/notifier';
import { Message } from '../../../protocol/message';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import type { ChatMessageVm } from '../model/chat_item_vms';
import * as ChatMessageMenuRule from '../model/chat_message_menu_rule';
import type { ChatOfRows } from './message_views';

/** Rows of a made-up chat, for the gallery and for tests. The member is "me". */

let count = 0;

export function messageVm(
  message: Partial<Message>,
  vm: Partial<ChatMessageVm> = {},
): ChatMessageVm {
  // The count moves only when no id is given: in a fresh module two bare calls give m1 and m2, and
  // a call with its own id uses up no number.
  const { senderId = 'usr_lin', senderName = '林见', id = `m${++count}` } = message;
  const isAgent = senderId.startsWith('agent_');
  return {
    message: Message.of({
      channelId: 'c',
      senderType: isAgent ? 'agent' : 'human',
      ...message,
      id,
      senderId,
      senderName,
    }),
    senderKind: senderId === 'me' ? 'me' : isAgent ? 'agent' : 'human',
    accent: accentOf(senderId, isAgent),
    glyph: senderName.charAt(0),
    folded: false,
    timeText: '09:41',
    mentionNames: [],
    mentionIds: [],
    presenceDot: 'none',
    located: false,
    cardAvatars: new Map(),
    ...vm,
  };
}

export function sampleChat(chat: Partial<ChatOfRows> = {}): ChatOfRows {
  // Both are read ahead of the spread below, because the default menu rule needs them too.
  const { isDm = false, peerId } = chat;
  return {
    header: new ValueNotifier(undefined),
    isDm,
    memberId: 'me',
    peerId,
    sessionProjectName: undefined,
    displayNameOf: (id) => id,
    // The clock stands at the message's own ts, so the rule sees a message of age zero.
    menuGroupsFor: (message, mediaReady) =>
      ChatMessageMenuRule.groupsFor({
        message,
        mediaReady,
        isDm,
        isMine: message.senderId === 'me',
        peerIsAgent: peerId?.startsWith('agent_') ?? false,
        nowMs: message.ts,
      }),
    messageRows: { messageOf: () => undefined },
    writing: { retry: () => true, discard: () => {} },
    applyPeerModel: () => {},
    billing: { applyBerrSwitched: () => 'none', resendBerrTrigger: () => undefined },
    ...chat,
  };
}
