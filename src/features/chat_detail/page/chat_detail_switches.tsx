import { useRef, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import * as ChatListProviders from '../../chat_list/chat_list_providers';
import * as ChatDetailRules from '../model/chat_detail_rules';
import type { ChatDetailVm } from '../model/chat_detail_vms';

type SwitchKind = 'mute' | 'hideDetail' | 'pin';

/** They turn at once, and back if the server refuses. */
export function ChatDetailSwitches({
  channelId,
  peerId,
  vm: { muted, pinned, notice },
}: {
  channelId: string;
  /** The other member of a direct chat. */
  peerId?: string;
  vm: ChatDetailVm;
}) {
  const chats = useProvider(ChatListProviders.controller);
  const prefs = useProvider(DataProviders.notifyPrefsRepository);
  const isHidden = useRead(prefs, (prefs) => peerId !== undefined && prefs.isPeerHidden(peerId));
  const { busyKind, run } = useOneAtATime();
  const partsOf = (kind: SwitchKind, turn: () => Promise<boolean>) => ({
    switchBusy: busyKind === kind,
    enabled: ChatDetailRules.rowEnabled(notice, kind),
    onClick: () => void run(kind, turn),
  });
  const hideDetail = async (id: string) => {
    await prefs.setPeerHidden(id, !isHidden);
    return true;
  };
  return (
    <KelvoGroupSection>
      <KelvoGroupRow
        title="消息免打扰"
        switchValue={muted}
        {...partsOf('mute', () => chats.toggleMute(channelId))}
      />
      {peerId && (
        <KelvoGroupRow
          title="通知不显示详细信息"
          topDivider
          switchValue={isHidden}
          {...partsOf('hideDetail', () => hideDetail(peerId))}
        />
      )}
      <KelvoGroupRow
        title="置顶聊天"
        topDivider
        switchValue={pinned}
        {...partsOf('pin', () => chats.togglePin(channelId))}
      />
    </KelvoGroupSection>
  );
}

/** Runs one action after the other, and tells which one takes long. A failure is told to the member. */
function useOneAtATime() {
  const reports = useReports();
  const isShown = useIsShown();
  const isRunning = useRef(false);
  const [running, setRunning] = useState<SwitchKind>();
  const isSlow = useBusyGrace(running !== undefined);
  const run = async (kind: SwitchKind, turn: () => Promise<boolean>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(kind);
    const hasWorked = await turn().catch(() => false);
    isRunning.current = false;
    if (!isShown()) return;
    setRunning(undefined);
    if (!hasWorked) reports.failed('操作失败，请稍后重试');
  };
  return { busyKind: isSlow ? running : undefined, run };
}
