import type { KelvoCardPayload } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { identityOf } from '../../../widgets/cards/chat_card_identity';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import type { ChatMessageVm } from '../model/chat_item_vms';
import { CentreNote } from './centre_note';
import styles from './chat_message_row.module.css';
import { MessageFrame } from './message_frame';
import type { ChatCardKind, ChatMessageViews } from './message_views';

/** Whom a card speaks for, which its message's sender need not be. */
interface CardSpeaker {
  readonly id: string;
  readonly name: string;
  readonly avatarUrl?: string;
  readonly isAgent: boolean;
  readonly dot?: ChatPresenceDot;
}

/** A card, beside the one that it speaks for. */
export function CardRow({
  card,
  vm,
  views,
  isDm,
  myId,
}: {
  card: KelvoCardPayload;
  vm: ChatMessageVm;
  views: ChatMessageViews;
  isDm: boolean;
  myId: string | undefined;
}) {
  const kind = cardKindOf(card);
  const View = kind && views[kind];
  if (!View) return <CentreNote>{vm.message.text}</CentreNote>;
  const speaker = speakerOf(card, vm);
  if (!speaker) {
    return (
      <div className={styles.bare}>
        <View vm={vm} />
      </div>
    );
  }
  const { id, name, avatarUrl, isAgent, dot } = speaker;
  const mine = id !== '' && id === myId;
  return (
    <MessageFrame
      card
      mine={mine}
      folded={vm.folded}
      avatar={
        <ChatCardChrome.Avatar
          id={id}
          name={name}
          size={40}
          explicitType={isAgent ? 'agent' : undefined}
          avatarUrl={avatarUrl}
          dot={dot}
        />
      }
      name={mine || isDm ? undefined : name}
      isAgent={isAgent}
    >
      <View vm={vm} />
    </MessageFrame>
  );
}

function cardKindOf(card: KelvoCardPayload): ChatCardKind | undefined {
  if (card.cardType !== 'system') return card.cardType;
  return card.sysEvent === 'taskInputRequest' ? 'inputRequest' : undefined;
}

/** Nobody for an approval, which the server itself asks for. */
function speakerOf(card: KelvoCardPayload, vm: ChatMessageVm): CardSpeaker | undefined {
  const { cardAvatars, presenceDot } = vm;
  switch (card.cardType) {
    case 'approvalCard':
      return undefined;
    case 'projectTaskCard': {
      const { actorId: id, actorName: name, actorAvatar } = card;
      const avatarUrl = actorAvatar || cardAvatars.get(id);
      return { id, name, avatarUrl, isAgent: identityOf(id) === 'agent' };
    }
    case 'missionCard': {
      const { coordinatorAgentId: id, coordinatorName: name, coordinatorAvatar } = card;
      const avatarUrl = cardAvatars.get(id) || coordinatorAvatar;
      return { id, name, avatarUrl, isAgent: true, dot: presenceDot };
    }
    case 'system': {
      const { agentId: id, agentName: name } = card;
      return { id, name, avatarUrl: cardAvatars.get(id), isAgent: true };
    }
    default:
      return card satisfies never;
  }
}
