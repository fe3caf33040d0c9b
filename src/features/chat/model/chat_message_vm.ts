/*
 * Turns one message into the finished data of its row. The card payload is parsed once and the
 * result serves both the coordinator's dot and the card's pictures, while small helpers derive
 * recall wording, mentions and billing errors from the message and its context. Names come from
 * `ChatPeople` as of its last refresh, so that has to run first; send state, recalls and presence
 * are read from the setup during the call. Nothing is kept between calls.
 */
import * as GlyphUtil from '../../../core/glyph_util';
import { everyoneId, everyoneName } from '../../../data/messages/mention_rule';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import * as CardPayloadParser from '../../../protocol/card_payload_parser';
import type { KelvoCardPayload } from '../../../protocol/card_payloads';
import type { Message } from '../../../protocol/message';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import * as ChatBillingErrorRule from './chat_billing_error_rule';
import type { ChatBerrDisposal, ChatBerrVm, ChatMessageVm } from './chat_item_vms';
import * as ChatMessageTime from './chat_message_time';
import type { ChatPeople, ChatSources } from './chat_people';
import type { ChatViewSetup } from './chat_view_setup';

/** What a message's row depends on besides the message. */
export interface ChatMessageContext extends ChatSources {
  readonly isDm: boolean;
  readonly locatedId: string | undefined;
  readonly activeBerrId: string | undefined;
  readonly disposals: ReadonlyMap<string, ChatBerrDisposal>;
}

const nobody: readonly string[] = [];
/**
 * Handed out to many rows at once, so it must not be changed in place.
 */
const noAvatars: ReadonlyMap<string, string> = new Map();

export function messageVmOf(
  message: Message,
  folded: boolean,
  context: ChatMessageContext,
): ChatMessageVm {
  const { setup, people, locatedId } = context;
  const { id, senderId, senderName, senderType, msgType, cardPayload } = message;
  const isMine = senderId === setup.auth.value.memberId;
  const isAgent = senderType === 'agent';
  // The member's own messages take the current name, all others the name stored with the message.
  // If the own name is unknown, the stored one serves there too.
  const name = (isMine && people.nameOf(senderId)) || senderName;
  const card = CardPayloadParser.parse(msgType, cardPayload);
  const { recallText, reEditText } = recallOf(message, context);
  const { mentionNames, mentionIds } = mentionsOf(message, people);
  return {
    message,
    senderKind: isMine ? 'me' : isAgent ? 'agent' : 'human',
    accent: accentOf(senderId, isAgent),
    glyph: GlyphUtil.glyphOf(name) || '?',
    avatarUrl: people.avatarOf(senderId),
    folded,
    timeText: ChatMessageTime.timeOfDay(message.ts),
    sendState: isMine ? setup.messages.sendStateOf(id) : undefined,
    recallText,
    reEditText,
    mentionNames,
    mentionIds,
    presenceDot: coordinatorDot(card, setup),
    located: id === locatedId,
    berr: berrOf(message, context),
    cardAvatars: cardAvatarsOf(card, people),
  };
}

function recallOf(
  message: Message,
  { setup, isDm }: ChatMessageContext,
): Pick<ChatMessageVm, 'recallText' | 'reEditText'> {
  const { id, senderId, senderName, status, msgType, text } = message;
  if (status !== 'recalled') return {};
  const myId = setup.auth.value.memberId;
  const by = setup.messages.recalledByOf(setup.channelId, id);
  // Without a record of who took the message back, its sender is taken to have done so.
  const { byId, byName } = by ?? { byId: senderId, byName: senderName };
  // If Li takes back a message, a group reads "Li 撤回了一条消息", while a direct chat uses "对方" in place
  // of the name.
  if (byId !== myId) return { recallText: `${isDm ? '对方' : `${byName} `}撤回了一条消息` };
  const canEdit = senderId === myId && msgType === 'text';
  // Taking back somebody else's message gives the same wording but nothing to edit. The `||
  // undefined` turns both `false` and an empty text into an absent field.
  return { recallText: '你撤回了一条消息', reEditText: (canEdit && text) || undefined };
}

function mentionsOf(
  { mentions, senderType }: Message,
  people: ChatPeople,
): Pick<ChatMessageVm, 'mentionNames' | 'mentionIds'> {
  if (!mentions?.length || senderType === 'agent') {
    return { mentionNames: nobody, mentionIds: nobody };
  }
  // Ids without a known name are dropped before the split, so names and ids keep the same length
  // and order. With mentions `a` and `b`, of which only `b` is known, both lists hold one entry,
  // for `b`.
  const known = mentions.flatMap((id) => {
    const name = id === everyoneId ? everyoneName : people.nameOf(id);
    return name ? { id, name } : [];
  });
  return { mentionNames: known.map(({ name }) => name), mentionIds: known.map(({ id }) => id) };
}

function coordinatorDot(
  card: KelvoCardPayload | undefined,
  { channelId, presence }: ChatViewSetup,
): ChatPresenceDot {
  if (card?.cardType !== 'missionCard' || !card.coordinatorAgentId) return 'none';
  const status = presence.agentStatusOf(card.coordinatorAgentId);
  // A coordinator without a status makes this expression undefined and lands in the default case,
  // so it shows "idle"; "none" is kept for messages that name no coordinator.
  switch (status && PresenceCtxRule.ctxOf(status, channelId)) {
    case 'free':
      return 'on';
    case 'busyHere':
    case 'busyElse':
      return 'busy';
    default:
      return 'idle';
  }
}

function berrOf(
  message: Message,
  { activeBerrId, disposals }: ChatMessageContext,
): ChatBerrVm | undefined {
  const kind = ChatBillingErrorRule.kindOf(message);
  const { id } = message;
  // `disposals` is keyed by the id of the error message, and at most one id can be active at a
  // time.
  return kind && { kind, isActive: id === activeBerrId, disposal: disposals.get(id) };
}

function cardAvatarsOf(
  card: KelvoCardPayload | undefined,
  people: ChatPeople,
): ReadonlyMap<string, string> {
  if (!card) return noAvatars;
  const avatars = new Map<string, string>();
  // A person named twice, such as a coordinator who also has a task, takes one entry in the map.
  // People without a picture are left out.
  for (const id of peopleOn(card)) {
    const avatar = id && people.avatarOf(id);
    if (id && avatar) avatars.set(id, avatar);
  }
  return avatars.size > 0 ? avatars : noAvatars;
}

/**
 * There is no default case: under strict null checks, a new card type without a case here fails to
 * compile.
 */
function peopleOn(card: KelvoCardPayload): readonly (string | undefined)[] {
  switch (card.cardType) {
    case 'projectTaskCard':
      return [card.actorId, card.assigneeId];
    case 'missionCard': {
      const assignees = card.tasks.map(({ assigneeId }) => assigneeId);
      return [card.coordinatorAgentId, card.initiatorId, ...assignees];
    }
    case 'system':
      return card.sysEvent === 'taskInputRequest' ? [card.agentId] : nobody;
    case 'approvalCard':
      return nobody;
  }
}
