import { useRef } from 'react';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useValue } from '../../../core/use_value';
import { usePageStack } from '../../../motion/pages/page_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { openAgentArchive } from '../../agents/open';
import { useMemberProfile } from '../../chat/page/use_member_profile';
import { useModelPicker } from '../../models/open';
import { ChatDetailModelRow, modelFootOf } from '../../models/picker/chat_detail_model_row';
import type { ChatDetailController } from '../model/chat_detail_controller';
import type { ChatDetailModelVm } from '../model/chat_detail_vms';
import { ChatDetailSwitches } from './chat_detail_switches';
import { ChatDmHead } from './chat_dm_head';
import { ResetSection, SearchRow } from './common_rows';
import type { DetailBodyProps } from './group_detail';

/** The sheet has gone by then, and the member sees the row change. */
const modelDelay = 370;

export function DirectChatDetail({ chat, controller, vm, onSearch, onReset }: DetailBodyProps) {
  const { channelId } = chat;
  const { notice } = vm;
  const head = useValue(controller.dmHead);
  const modelVm = useValue(controller.modelVm);
  const stack = usePageStack();
  const openProfile = useMemberProfile(channelId);
  const peerId = head?.peerId;
  const agentId = head?.isAgent && notice !== 'peerDeactivated' ? peerId : undefined;
  const model = notice === 'peerDeactivated' ? undefined : modelVm;
  return (
    <>
      {head && (
        <ChatDmHead
          head={head}
          onAvatarTap={(anchor) =>
            openProfile({ userId: head.peerId, isAgent: head.isAgent, anchor })
          }
        />
      )}
      <KelvoGroupSection footer={model?.model && modelFootOf(model.model, model.isOwner)}>
        {agentId && (
          <KelvoGroupRow
            title="Agent 档案"
            chevron
            onClick={() => openAgentArchive(stack, agentId)}
          />
        )}
        {model && peerId && (
          <ModelRow agentId={peerId} vm={model} controller={controller} divided={!!agentId} />
        )}
        <SearchRow notice={notice} topDivider={!!(agentId || model)} onSearch={onSearch} />
      </KelvoGroupSection>
      <ChatDetailSwitches channelId={channelId} peerId={peerId} vm={vm} />
      <ResetSection vm={vm} onReset={onReset} />
    </>
  );
}

/** Its owner can give the agent another model here. */
function ModelRow({
  agentId,
  vm: { model, isOwner },
  controller,
  divided,
}: {
  agentId: string;
  vm: ChatDetailModelVm;
  controller: ChatDetailController;
  divided: boolean;
}) {
  const row = useRef<HTMLDivElement>(null);
  const pickModel = useModelPicker();
  const reports = useReports();
  const { pad } = useOverlayFrame();
  const choose = async () => {
    if (!model) return;
    const anchor = pad ? row.current?.getBoundingClientRect() : undefined;
    const picked = await pickModel({ agentId, current: model, anchor });
    if (!picked) return;
    const { agent, name } = picked;
    reports.done(`已切换到 ${agent.modelName || name}`);
    setTimeout(() => controller.applyModelUpdate(agent), modelDelay);
  };
  const onClick = () => {
    // The code could not be loaded.
    choose().catch(() => reports.failed(KelvoApiError.noReply().error));
  };
  const content = (
    <div ref={row}>
      {model ? (
        <ChatDetailModelRow model={model} onClick={isOwner ? onClick : undefined} />
      ) : (
        <KelvoGroupRow title="模型" />
      )}
    </div>
  );
  return divided ? <KelvoGroupDivided>{content}</KelvoGroupDivided> : content;
}
