/*
 * Renders a search over everything as three labelled sections: contacts, chats and messages. The
 * three kinds of row share the query and the way to open a chat, and a section without rows leaves
 * out its heading too. A contact opens the direct chat if there is one and the profile otherwise;
 * a message opens its chat at the place of that message. When the server ran out of time, a note
 * says so, below the results or in place of them.
 */
import type { ReactNode } from 'react';
import { stripMarkdown } from '../../../core/strip_markdown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import type { MsgHit, SearchChannelHit } from '../../../protocol/search';
import type { UserCard } from '../../../protocol/user_card';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import type { ProfileRequest } from '../../profile/open';
import { keyOfHit, type SearchFindings } from '../model/chat_search';
import type { SearchHit } from '../open';
import styles from './global_results.module.css';
import { ChannelAvatar, SenderAvatar } from './result_avatars';
import { MarkedTitle, ResultRow, Snippet, TitleTime } from './result_row';
import { NothingFound } from './result_states';

const timeout = '部分结果查询超时，换个更具体的词试试';

/**
 * What the three kinds of row have in common; `divided` is false for the first row of a section,
 * which has nothing above it to be divided from.
 */
interface RowProps<T> {
  readonly hit: T;
  readonly query: string;
  readonly divided: boolean;
  readonly onOpen: (hit: SearchHit) => void;
}

/** What was found everywhere: people, chats and messages, in the server's order. */
export function GlobalResults({
  findings: { query, result, fresh },
  onOpen,
  openProfile,
}: {
  findings: Extract<SearchFindings, { kind: 'everywhere' }>;
  onOpen: (hit: SearchHit) => void;
  openProfile: (profile: ProfileRequest) => void;
}) {
  const { contacts, channels, timedOut } = result;
  // Without its id it cannot be opened.
  const messages = result.messages.filter(({ message }) => message.id !== '');
  // Counts the messages after the filter: if a single message without an id is all that came, the
  // member sees that nothing was found instead of an empty page.
  if (contacts.length + channels.length + messages.length === 0) {
    return <NothingFound>{timedOut ? timeout : `没有找到「${query}」相关结果`}</NothingFound>;
  }
  const shared = { query, onOpen };
  // The key goes on the outermost element of the list, the fade, and the same string is looked up
  // in `fresh`. The prefixes `u:` and `c:` keep a contact and a chat with equal ids apart, so they
  // must match the keys that `fresh` is filled with.
  const arriving = (key: string, row: ReactNode) => (
    <ArriveFade key={key} arrive={fresh.has(key)}>
      {row}
    </ArriveFade>
  );
  return (
    <div className={styles.results}>
      <Section label="联系人">
        {contacts.map((card, i) =>
          arriving(
            `u:${card.id}`,
            <ContactRow {...shared} hit={card} divided={i > 0} openProfile={openProfile} />,
          ),
        )}
      </Section>
      <Section label="群聊 / 会话">
        {channels.map((hit, i) =>
          arriving(`c:${hit.id}`, <ChannelRow {...shared} hit={hit} divided={i > 0} />),
        )}
      </Section>
      <Section label="聊天记录">
        {messages.map((hit, i) =>
          arriving(keyOfHit(hit), <MessageRow {...shared} hit={hit} divided={i > 0} />),
        )}
      </Section>
      {timedOut && <p className={styles.note}>{timeout}</p>}
    </div>
  );
}

function Section({ label, children }: { label: string; children: readonly ReactNode[] }) {
  // Works because the array of rows is passed as the one child. With a second child beside it,
  // `children` would be an outer array with a length of 2, and the heading would stay above an
  // empty section.
  if (children.length === 0) return null;
  return (
    <section aria-label={label}>
      <h2 className={styles.note}>{label}</h2>
      {children}
    </section>
  );
}

function ContactRow({
  hit: card,
  query,
  divided,
  onOpen,
  openProfile,
}: RowProps<UserCard> & { openProfile: (profile: ProfileRequest) => void }) {
  const channels = useProvider(DataProviders.channelRepository);
  const { id, account, avatar } = card;
  // `||` rather than `??`, so that an empty remark also gives way to the name.
  const title = card.remark || card.name;
  const isAgent = card.memberType === 'agent';
  return (
    <ResultRow
      divided={divided}
      avatar={<PersonAvatar person={{ id, name: title, isAgent, avatar }} size={40} />}
      onClick={({ currentTarget }) => {
        // Looked up at the click, not while rendering, so a direct chat that was added since then
        // is found.
        const chat = channels.channels.find(
          ({ channelType, peerId }) => channelType === 'dm' && peerId === id,
        );
        // The chat is opened under the title of the contact that was clicked, not under the one
        // the chat itself carries.
        if (chat) onOpen({ channelId: chat.id, title });
        else {
          // Depends on `ResultRow` placing the avatar before the body: the first element is what
          // the profile is anchored to. It is measured during the event, while `currentTarget` is
          // still set. Without such an element the anchor is undefined.
          const anchor = currentTarget.firstElementChild?.getBoundingClientRect();
          openProfile({ userId: id, isAgent, anchor });
        }
      }}
    >
      <span className={styles.name}>
        <MarkedTitle query={query}>{title}</MarkedTitle>
        {isAgent && <KelvoTag label="Agent" />}
      </span>
      <span className={styles.account}>@{account}</span>
    </ResultRow>
  );
}

function ChannelRow({ hit, query, divided, onOpen }: RowProps<SearchChannelHit>) {
  // An empty remark gives way to the name here too, and the same title is shown, marked and handed
  // on when the chat opens.
  const title = hit.remark || hit.name;
  return (
    <ResultRow
      divided={divided}
      avatar={<ChannelAvatar hit={hit} title={title} />}
      onClick={() => onOpen({ channelId: hit.id, title })}
    >
      <MarkedTitle query={query}>{title}</MarkedTitle>
    </ResultRow>
  );
}

function MessageRow({ hit, query, divided, onOpen }: RowProps<MsgHit>) {
  const channels = useProvider(DataProviders.channelRepository);
  const { channelId, channelName, message, snippet } = hit;
  // A chat that the repository does not know gives undefined here and counts as no group, so its
  // snippet goes without the sender's name.
  const isGroup = channels.channelOf(channelId)?.channelType === 'group';
  return (
    <ResultRow
      tall
      divided={divided}
      avatar={<SenderAvatar message={message} />}
      onClick={() => onOpen({ channelId, title: channelName, locateMessageId: message.id })}
    >
      <TitleTime title={channelName} ts={message.ts} />
      <Snippet query={query} sender={isGroup ? message.senderName : undefined}>
        {stripMarkdown(snippet)}
      </Snippet>
    </ResultRow>
  );
}
