/*
 * Lists the members of a channel to pick one from, or all of them, with a field to search by.
 * MemberPicker owns one ChannelMemberSearch: typing puts questions to it, the rows come from what
 * it has found, and ListEnd and MoreMembers read its other states to choose what follows the rows.
 * A pick goes out through onPick and is not kept here; the check mark follows chosenId.
 */
import { type ReactNode, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import { ChannelMemberSearch } from '../../../data/channels/channel_member_search';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { Pressable } from '../../../motion/pressable';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import styles from './member_picker.module.css';

/** Whose messages to find: one member of the group, or all of them. */
export function MemberPicker({
  channelId,
  chosenId,
  onPick,
}: {
  channelId: string;
  chosenId: string | undefined;
  /**
   * Called without a member for all of them, just as an undefined chosenId marks that row as
   * chosen.
   */
  onPick: (member?: ChannelMemberLite) => void;
}) {
  const directory = useProvider(DataProviders.channelMemberDirectory);
  // Nothing else asks until something is typed, so the first question, an empty one, is put as
  // soon as the search is made.
  const search = useOwned(() => {
    const members = new ChannelMemberSearch(directory, channelId);
    members.ask('');
    return members;
  });
  // The field's text is held here, apart from the search, so each letter shows at once whatever
  // the search is doing.
  const [typed, setTyped] = useState('');
  const members = useRead(search, (search) => search.found);
  // Where room is tight, the row for all members gives way once anything is typed. Spaces alone
  // are enough for that, but don't count as a filter for ListEnd, which gets the trimmed test.
  const { tight } = useOverlayFrame();
  return (
    <>
      <div className={styles.field}>
        <KelvoLineIcon kind="search" size={17} />
        <input
          value={typed}
          placeholder="搜索"
          aria-label="搜索成员"
          inputMode="search"
          enterKeyHint="search"
          autoComplete="off"
          data-testid="chat-search-member-input"
          onChange={({ currentTarget: { value } }) => {
            setTyped(value);
            search.ask(value);
          }}
        />
      </div>
      <div className={styles.list}>
        <div className={styles.card}>
          {!(tight && typed) && (
            <PickRow
              avatar={
                <span className={styles.everyone}>
                  <KelvoLineIcon kind="users" size={18} />
                </span>
              }
              name="全部成员"
              chosen={chosenId === undefined}
              onClick={() => onPick()}
            />
          )}
          {members.map((member) => {
            const { id, name, avatar, memberType } = member;
            const isAgent = memberType === 'agent';
            return (
              <PickRow
                key={id}
                avatar={<PersonAvatar person={{ id, name, isAgent, avatar }} size={32} />}
                name={name}
                tag={isAgent && <KelvoTag label="Agent" />}
                chosen={chosenId === id}
                onClick={() => onPick(member)}
              />
            );
          })}
        </div>
        <ListEnd search={search} isFiltered={typed.trim() !== ''} />
      </div>
    </>
  );
}

function PickRow({
  avatar,
  name,
  tag,
  chosen,
  onClick,
}: {
  avatar: ReactNode;
  name: string;
  tag?: ReactNode;
  chosen: boolean;
  onClick: () => void;
}) {
  return (
    <Pressable kind="chrome" delayed className={styles.row} aria-pressed={chosen} onClick={onClick}>
      {avatar}
      <span className={styles.name}>
        <span>{name}</span>
        {tag}
      </span>
      {chosen && (
        <span className={styles.check}>
          <KelvoLineIcon kind="check" size={20} />
        </span>
      )}
    </Pressable>
  );
}

/** What follows the members: more of them, or why there are none. */
function ListEnd({ search, isFiltered }: { search: ChannelMemberSearch; isFiltered: boolean }) {
  // The order of the cases below matters. A failure comes first, even under members already found;
  // then loading, but only while there is nothing to show; then a search without a match; and last
  // the way to more.
  const isEmpty = useRead(search, (search) => search.items.length === 0);
  const settled = useRead(search, (search) => search.settled);
  const failed = useRead(search, (search) => search.failed);
  const hasMore = useRead(search, (search) => search.hasMore);
  if (failed) return <KelvoListTail failed onRetry={() => search.retry()} />;
  if (isEmpty && !settled) {
    return (
      <ArriveFade>
        <div className={styles.end} role="status" data-testid="member-pick-loading">
          <KelvoSpinLoader size={14} />
          正在载入成员…
        </div>
      </ArriveFade>
    );
  }
  // An empty list gets here only once it has settled. Without a filter it isn't called a failed
  // match, but goes on to the test of hasMore.
  if (isEmpty && isFiltered) {
    return (
      <div className={styles.end} role="status">
        没有匹配的成员
      </div>
    );
  }
  return hasMore && <MoreMembers search={search} />;
}

function MoreMembers({ search }: { search: ChannelMemberSearch }) {
  const reports = useReports();
  // Disables the button as soon as paging starts, so a second tap asks for nothing. The loader
  // goes by spinning instead, which useBusyGrace derives from this.
  const busy = useRead(search, (search) => search.paging);
  const spinning = useBusyGrace(busy);
  const load = async () => {
    // Only a truthy result ends quietly; any other that more resolves to is reported as a failure.
    if (await search.more()) return;
    reports.failed('没有取到更多成员，请检查网络后重试');
  };
  return (
    <Pressable
      kind="text"
      className={styles.more}
      disabled={busy}
      data-testid="member-pick-more"
      onClick={() => void load()}
    >
      <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={14} />}>
        展开更多成员
      </BusyLabel>
    </Pressable>
  );
}
