import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { TextSwap } from '../../../motion/content_swap';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { usePageStack } from '../../../motion/pages/page_context';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { useMemberProfile } from '../../chat/page/use_member_profile';
import { ChatDetailMemberGrid } from '../members/chat_detail_member_grid';
import { ChatDetailMembersPage } from '../members/chat_detail_members_page';
import { MembersToCome } from '../members/members_to_come';
import type { ChatDetailController } from '../model/chat_detail_controller';
import * as ChatDetailRules from '../model/chat_detail_rules';
import type { ChatDetailMemberCellVm, ChatDetailVm } from '../model/chat_detail_vms';
import type { ChatDetailProps } from '../open';
import { ChatAnnouncementPage } from '../texts/chat_announcement_page';
import { ChatRenamePage } from '../texts/chat_rename_page';
import { ChatDetailAnnouncement } from './chat_detail_announcement';
import { ChatDetailDangerZone } from './chat_detail_danger_zone';
import { ChatDetailSwitches } from './chat_detail_switches';
import { ChatGroupHead } from './chat_group_head';
import { ResetSection, SearchRow } from './common_rows';

export interface DetailBodyProps extends Omit<ChatDetailProps, 'onClose' | 'onRemoved'> {
  readonly controller: ChatDetailController;
  readonly vm: ChatDetailVm;
}

interface GroupDetailProps extends DetailBodyProps {
  /** The member is leaving the group from here, or dissolving it. */
  readonly leaving: boolean;
  readonly onLeaving: (leaving: boolean) => void;
}

export function GroupDetail({
  chat,
  controller,
  vm,
  leaving,
  onLeaving,
  onSearch,
  onReset,
  onLeft,
}: GroupDetailProps) {
  const { channelId, memberId } = chat;
  const { name, announcement, memberCount, notice, isCreator } = vm;
  const members = useValue(controller.members);
  const { memberPages } = controller;
  const stack = usePageStack();
  const openProfile = useMemberProfile(channelId);
  const client = useProvider(DataProviders.restClient);
  const isDissolved = notice === 'dissolved';

  const showMember = ({ id, isAgent }: ChatDetailMemberCellVm, anchor: DOMRect) =>
    openProfile({ userId: id, isAgent, anchor });
  const showMembers = () =>
    stack.open(
      MotionRoutes.push(() => (
        <ChatDetailMembersPage controller={controller} onMemberTap={showMember} />
      )),
    );
  const rename = () =>
    stack.open(MotionRoutes.push(() => <ChatRenamePage controller={controller} />));
  const showAnnouncement = () =>
    stack.open(MotionRoutes.push(() => <ChatAnnouncementPage controller={controller} />));

  return (
    <>
      <ChatGroupHead name={name} members={members} isDissolved={isDissolved} />
      <KelvoGroupSection title={`${memberCount} 位成员`} animateText>
        {memberPages && members.length === 0 ? (
          <MembersToCome pages={memberPages} count={memberCount} />
        ) : (
          <ChatDetailMemberGrid
            members={members}
            onMemberTap={showMember}
            onViewAll={showMembers}
          />
        )}
      </KelvoGroupSection>
      <KelvoGroupSection>
        <KelvoGroupRow
          title="群聊名称"
          value={<TextSwap text={name} />}
          chevron
          enabled={!isDissolved}
          onClick={rename}
        />
        {announcement ? (
          <ChatDetailAnnouncement text={announcement} onClick={showAnnouncement} />
        ) : (
          <KelvoGroupRow
            title="群公告"
            value="未设置"
            valueMuted
            topDivider
            chevron={isCreator && !isDissolved}
            onClick={isCreator && !isDissolved ? showAnnouncement : undefined}
          />
        )}
      </KelvoGroupSection>
      <KelvoGroupSection>
        <SearchRow notice={notice} onSearch={onSearch} />
      </KelvoGroupSection>
      <ChatDetailSwitches channelId={channelId} vm={vm} />
      <ResetSection vm={vm} onReset={onReset} />
      <ChatDetailDangerZone
        danger={vm.danger}
        enabled={ChatDetailRules.rowEnabled(notice, 'danger')}
        client={client}
        channelId={channelId}
        memberId={memberId}
        busy={leaving}
        onBusy={onLeaving}
        onLeft={onLeft}
      />
    </>
  );
}
