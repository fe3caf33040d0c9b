import { useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { Pressable } from '../../../motion/pressable';
import { ApprovalCardPayload } from '../../../protocol/card_payloads';
import type { PendingApprovalView } from '../../../protocol/friend';
import { UserCard } from '../../../protocol/user_card';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useChatPage } from '../chat_page_seam';
import type { ChatMessageViewProps } from '../rows/message_views';
import { ProfileButton } from '../rows/profile_button';
import styles from './chat_approval_card.module.css';

/** Somebody asks for one of the member's agents: as a friend, or into a group. */
export function ChatApprovalCard({ vm }: ChatMessageViewProps) {
  const card = ApprovalCardPayload.fromJson(vm.message.cardPayload);
  const { kind, applicant, agentName, channelName = '', state } = card;
  const invites = kind === 'group_invite';
  const pending = state === 'pending';
  // An outcome that was there from the start does not arrive.
  const [wasPending, setWasPending] = useState(pending);
  if (pending && !wasPending) setWasPending(true);
  return (
    <div className={styles.place}>
      <ChatCardChrome.Shell className={styles.card}>
        <div className={styles.head}>
          <KelvoLineIcon kind={invites ? 'users' : 'userPlus'} size={16} />
          {invites ? '进群邀请' : '好友申请'}
        </div>
        <div className={styles.applicant}>
          <Applicant {...applicant} />
          <div className={styles.words}>
            <div className={styles.name}>{applicant.name}</div>
            <div className={styles.wish}>
              {invites
                ? `邀请 ${agentName} 加入群聊「${channelName}」`
                : `申请添加 ${agentName} 为好友`}
            </div>
          </div>
        </div>
        <div className={styles.foot}>
          {pending ? (
            <Decision card={card} />
          ) : (
            <ArriveFade arrive={wasPending} className={styles.outcome}>
              {state === 'approved' ? '已同意' : '已拒绝'}
            </ArriveFade>
          )}
        </div>
      </ChatCardChrome.Shell>
    </div>
  );
}

function Applicant({ id, name, avatar }: ApprovalCardPayload['applicant']) {
  const picture = (
    <ChatCardChrome.Avatar id={id} name={name} size={48} explicitType="user" avatarUrl={avatar} />
  );
  if (!id) return picture;
  return (
    <ProfileButton userId={id} isAgent={false} label={`查看 ${name} 的资料`}>
      {picture}
    </ProfileButton>
  );
}

/** Goes with the outcome, which only the server tells: until then the buttons stay busy. */
function Decision({ card }: { card: ApprovalCardPayload }) {
  const page = useChatPage();
  const friends = useProvider(DataProviders.friendSocialRepository);
  const buttons = useRef<HTMLDivElement>(null);
  const [decided, setDecided] = useState<boolean>();
  const waits = useBusyGrace(decided !== undefined);
  const decide = async (approve: boolean) => {
    setDecided(approve);
    try {
      await friends.handleApproval(requestOf(card), approve);
    } catch (error) {
      // Meanwhile the member may have left, or the server told the outcome.
      if (!buttons.current) return;
      setDecided(undefined);
      page.hint(FailText.wordsOf(error) ?? '操作失败');
    }
  };
  const choice = (approve: boolean, label: string) => (
    <Pressable
      kind="object"
      className={styles.choice}
      data-testid={approve ? 'approval-card-approve' : 'approval-card-reject'}
      data-busy={(waits && decided === approve) || undefined}
      disabled={decided !== undefined}
      onClick={() => void decide(approve)}
    >
      <span>{label}</span>
      {waits && decided === approve && <KelvoSpinLoader size={18} />}
    </Pressable>
  );
  return (
    <div ref={buttons} className={styles.choices}>
      {choice(false, '拒绝')}
      {choice(true, '同意')}
    </div>
  );
}

function requestOf(card: ApprovalCardPayload): PendingApprovalView {
  const { kind, refId, applicant, agentId, agentName, channelName } = card;
  return {
    kind,
    refId,
    applicant: UserCard.of(applicant),
    targetAgent: { id: agentId, name: agentName, avatar: undefined },
    channelName,
  };
}
