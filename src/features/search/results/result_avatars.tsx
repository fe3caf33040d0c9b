/*
 * Finds the pictures for the rows of a search: the sender of a message, the other side of a chat,
 * or a mosaic of a group's members. What a hit carries is combined with what the contacts know,
 * and which of the two goes first differs from case to case. Sender and peer are read through
 * `useRead` with the changes of the contact cards, while a group reads the contacts as it renders.
 */
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { MosaicMember } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';
import type { SearchChannelHit } from '../../../protocol/search';
import { mosaicCellOf, mosaicMemberIds } from '../../../widgets/chat_row/avatar_rules';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import { KelvoGroupMosaic } from '../../../widgets/chat_row/group_mosaic';
import { type Person, PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import styles from './result_avatars.module.css';

/** Whoever knows the sender's picture best is asked first. */
export function SenderAvatar({
  message: { channelId, senderId, senderName, senderType },
}: {
  message: Message;
}) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const members = useProvider(DataProviders.channelMemberDirectory);
  const mosaics = useProvider(DataProviders.channelMosaicDirectory);
  const own = useProvider(DataProviders.authStore).value;
  // `||` passes over empty strings as well as missing values, so an empty avatar in one place does
  // not stop the search in the next.
  const avatar = useRead(
    contacts.cards.changes,
    () =>
      contacts.avatarOf(senderId) ||
      members.memberOf(channelId, senderId)?.avatar ||
      mosaics.memberOf(channelId, senderId)?.avatar ||
      // In a direct chat nobody else knows it.
      (senderId === own.memberId ? own.avatar : undefined),
  );
  const isAgent = senderType === 'agent';
  return <PersonAvatar person={{ id: senderId, name: senderName, isAgent, avatar }} size={40} />;
}

export function ChannelAvatar({ hit, title }: { hit: SearchChannelHit; title: string }) {
  return hit.channelType === 'group' ? (
    <GroupAvatar hit={hit} />
  ) : (
    <PeerAvatar hit={hit} title={title} />
  );
}

function PeerAvatar({ hit, title }: { hit: SearchChannelHit; title: string }) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const { changes } = contacts.cards;
  // Without a peer id the id of the chat itself stands for the person.
  const id = hit.peerId ?? hit.id;
  // `??` lets a known `false` stand. The prefix decides only while the contacts cannot tell: an
  // unknown `agent_7` is taken for an agent, but not once they say otherwise.
  const isAgent = useRead(changes, () => contacts.isAgentMember(id) ?? id.startsWith('agent_'));
  // The other way round than for a sender: the picture that came with the hit goes first, the
  // contacts fill the gap.
  const avatar = useRead(changes, () => hit.avatar || contacts.avatarOf(id));
  return <PersonAvatar person={{ id, name: title, isAgent, avatar }} size={40} />;
}

function GroupAvatar({ hit: { mosaic, creatorId } }: { hit: SearchChannelHit }) {
  const cache = useProvider(DataProviders.attachmentCache);
  const profileOf = useProfiles();
  const members = new Map(mosaic.map((member) => [member.id, member]));
  // `mosaicMemberIds` picks the ids for the cells, with the creator's id as a further input. An id
  // that has no member in the hit yields an empty array, which `flatMap` drops, so it leaves no
  // empty cell.
  const cells = mosaicMemberIds([...members.keys()], creatorId).flatMap((id) => {
    const member = members.get(id);
    return member ? mosaicCellOf(id, profileOf(member)) : [];
  });
  return (
    <span className={styles.group} aria-hidden>
      <span className={styles.tile}>
        <KelvoGroupMosaic
          cells={cells}
          size={48}
          picture={(avatar) => <ChatAvatarImage cache={cache} avatar={avatar} />}
        />
      </span>
    </span>
  );
}

/** The member under the name that they have for the signed-in one, as far as that is known when the result comes. */
function useProfiles(): (member: MosaicMember) => Person {
  const auth = useProvider(DataProviders.authStore);
  const contacts = useProvider(DataProviders.contactsRepository);
  // Three cases in a fixed order. The signed-in member comes from the auth store. A member of whom
  // the contacts cannot say whether they are an agent keeps the name, picture and type from the
  // hit. Anyone else is described by the contacts alone, with an empty name if they have none,
  // even where the hit carries one.
  return ({ id, displayName, avatar, memberType }) => {
    const { memberId, name = '', avatar: ownAvatar } = auth.value;
    if (id === memberId) return { id, name, avatar: ownAvatar, isAgent: false };
    const isAgent = contacts.isAgentMember(id);
    if (isAgent === undefined) {
      return { id, name: displayName, avatar, isAgent: memberType === 'agent' };
    }
    return { id, name: contacts.nameOf(id) ?? '', avatar: contacts.avatarOf(id), isAgent };
  };
}
