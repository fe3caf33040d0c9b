import type { ValueListenable } from '../../../core/notifier';
import { useRead, useValue } from '../../../core/use_value';
import * as CardPayloadParser from '../../../protocol/card_payload_parser';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import type { ChatMessageVm } from '../model/chat_item_vms';
import { CardRow } from './card_row';
import { CentreNote, RecalledLine } from './centre_note';
import styles from './chat_message_row.module.css';
import * as ChatSystemEvent from './chat_system_event';
import { ChatSystemEventRow } from './chat_system_event_row';
import { MessageBubble } from './message_bubble';
import { MessageFrame } from './message_frame';
import type { ChatMessageSetting } from './message_views';
import { ProfileButton } from './profile_button';
import { useRecallSwap } from './use_recall_swap';

/**
 * One message of the conversation. The list must not cut off what lies up to 12 px beside a row and 14 px below it:
 * the glow of a located message, the mark of open decisions.
 */
export function ChatMessageRow({
  row,
  ...setting
}: ChatMessageSetting & { row: ValueListenable<ChatMessageVm> }) {
  const vm = useValue(row);
  const element = useRecallSwap(row, vm.recallText !== undefined);
  return (
    <div ref={element} className={styles.row}>
      <MessageContent vm={vm} {...setting} />
    </div>
  );
}

function MessageContent({ vm, ...setting }: ChatMessageSetting & { vm: ChatMessageVm }) {
  const { chat, views } = setting;
  const { message, recallText, reEditText } = vm;
  const { msgType, text, cardPayload } = message;
  const isDm = useRead(chat.header, () => chat.isDm);
  if (recallText !== undefined) return <RecalledLine text={recallText} reEditText={reEditText} />;
  if (msgType === 'system') {
    const event = ChatSystemEvent.parse(cardPayload);
    if (event) return <ChatSystemEventRow event={event} isDm={isDm} />;
  }
  const card = CardPayloadParser.parse(msgType, cardPayload);
  if (card) return <CardRow card={card} vm={vm} views={views} isDm={isDm} myId={chat.memberId} />;
  if (msgType === 'system') return <CentreNote>{text}</CentreNote>;
  return <BubbleRow vm={vm} isDm={isDm} {...setting} />;
}

/** What somebody said, with who said it. */
function BubbleRow({
  vm,
  isDm,
  ...setting
}: ChatMessageSetting & { vm: ChatMessageVm; isDm: boolean }) {
  const { senderKind, accent, glyph, avatarUrl, folded, located } = vm;
  const { senderId, senderName } = vm.message;
  const mine = senderKind === 'me';
  const isAgent = senderKind === 'agent';
  const avatar = (
    <FaceAvatar face={{ isAgent, accent, glyph, avatarUrl }} size={40} glyphSize={15} />
  );
  return (
    <MessageFrame
      mine={mine}
      folded={folded}
      located={located}
      avatar={
        mine ? (
          <span role="img" aria-label="我">
            {avatar}
          </span>
        ) : (
          <ProfileButton userId={senderId} isAgent={isAgent} label={senderName}>
            {avatar}
          </ProfileButton>
        )
      }
      name={mine || isDm ? undefined : senderName}
      isAgent={isAgent}
    >
      <MessageBubble vm={vm} {...setting} />
    </MessageFrame>
  );
}
