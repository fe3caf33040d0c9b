import { useRef } from 'react';
import * as FailText from '../../../core/fail_text';
import { useIsShown } from '../../../core/use_is_shown';
import { answerOnce } from '../../../data/answer_once';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ChatDetailDanger } from '../model/chat_detail_rules';

const words = {
  leave: {
    row: '退出群聊',
    title: '退出群聊？',
    message: '退出后不再接收该群消息，聊天记录保留。',
    confirmLabel: '退出',
    done: '已退出群聊',
    failed: '退出失败',
  },
  dissolve: {
    row: '解散群聊',
    title: '解散群聊？',
    message: '解散后所有成员将无法继续发言，聊天记录保留。',
    confirmLabel: '解散',
    done: '群聊已解散',
    failed: '解散失败',
  },
};

/** How the member leaves a group, or its creator ends it for everybody. */
export function ChatDetailDangerZone({
  danger,
  enabled,
  client,
  channelId,
  memberId,
  busy,
  onBusy,
  onLeft,
}: {
  danger: ChatDetailDanger;
  enabled: boolean;
  client: Pick<KelvoRestClient, 'leaveChannel' | 'dissolveChannel' | 'fetchChannelBatch'>;
  channelId: string;
  memberId: string | undefined;
  busy: boolean;
  onBusy: (busy: boolean) => void;
  onLeft: () => void;
}) {
  const overlays = useOverlays();
  const reports = useReports();
  const isShown = useIsShown();
  const isRunning = useRef(false);
  const { row, done, failed, ...question } = words[danger === 'none' ? 'leave' : danger];
  const tellFailure = useSaveFailure(`${row}失败`);
  if (danger === 'none') return null;

  const run = async () => {
    if (!memberId) return;
    const isSure = await overlays.confirmDanger(question);
    if (!isSure || !isShown() || isRunning.current) return;
    isRunning.current = true;
    onBusy(true);
    try {
      const act = danger === 'leave' ? client.leaveChannel : client.dissolveChannel;
      await answerOnce(act(channelId, memberId), async () => {
        const { channels } = await client.fetchChannelBatch(memberId, [channelId]);
        return channels.some(({ status }) => status !== 'dissolved');
      });
      reports.done(done);
      if (danger === 'leave') onLeft();
    } catch (error) {
      tellFailure(FailText.wordsOf(error) ?? failed);
    }
    isRunning.current = false;
    if (isShown()) onBusy(false);
  };
  return (
    <KelvoGroupSection>
      <KelvoGroupRow
        title={row}
        destructive
        enabled={enabled}
        onClick={busy ? undefined : () => void run()}
      />
    </KelvoGroupSection>
  );
}
