/*
 * Shows how an agent runs, in one form for its owner and one for everyone else. Others see the
 * model and the thinking level, with no handler on the model and the thinking row not editable.
 * The owner also gets the hosting switch and the host row, and can pick another model, which is
 * then handed to the controller and told in a toast.
 */
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { useIsShown } from '../../../../core/use_is_shown';
import { KelvoGroupDivided } from '../../../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { useModelPicker } from '../../../models/open';
import { ChatDetailModelRow, modelFootOf } from '../../../models/picker/chat_detail_model_row';
import { done, failure } from '../archive_outcome';
import { useOutcomeToast } from '../use_outcome_toast';
import { HostingSwitch } from './archive_switches';
import { HostRow } from './host_row';
import { ThinkingRow } from './thinking_row';
import { type SettingProps, useRowAnchor } from './use_row_anchor';

/** How the agent runs. What is about its host is for its owner alone. */
export function ArchiveOverview({
  controller,
  agent,
  isOwner,
}: SettingProps & { isOwner: boolean }) {
  if (!isOwner) {
    return (
      <KelvoGroupSection footer={modelFootOf(agent.model, false)}>
        <ChatDetailModelRow model={agent.model} />
        <ThinkingRow controller={controller} agent={agent} editable={false} />
      </KelvoGroupSection>
    );
  }
  // Without a host, the footer tells how the agent gets one and comes online, in place of the note
  // about the model.
  const foot = agent.hostDeviceId
    ? modelFootOf(agent.model, true)
    : '在你的电脑上启动数字同事服务后，它会被自动认领并上线';
  return (
    <KelvoGroupSection footer={foot}>
      <HostingSwitch controller={controller} agent={agent} />
      <HostRow controller={controller} agent={agent} />
      <ModelRow controller={controller} agent={agent} />
      <ThinkingRow controller={controller} agent={agent} editable />
    </KelvoGroupSection>
  );
}

/** The sheet has gone by then, and the member sees the row change. */
const modelDelay = 370;

function ModelRow({ controller, agent: { id: agentId, model } }: SettingProps) {
  const { row, anchor } = useRowAnchor();
  const pickModel = useModelPicker();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const choose = async () => {
    // The anchor is asked for at the tap, so the picker gets the place that the row has now.
    const picked = await pickModel({ agentId, current: model, anchor: anchor() });
    if (!picked) return;
    await new Promise((resolve) => setTimeout(resolve, modelDelay));
    // Checked after the delay, since the page can close during those 370 ms. In that case neither
    // the controller nor the toast hears of the pick from here.
    if (!isShown()) return;
    controller.applyModelUpdate(picked.agent);
    // `||` passes over an empty modelName as well as a missing one, and the name of the pick
    // stands in.
    tell(done(`已切换到 ${picked.agent.modelName || picked.name}`));
  };
  // Not async itself, so the catch is what keeps a rejection in choose from going unhandled.
  // Leaving the picker without a pick is no failure and ends quietly inside choose.
  const onClick = () => {
    // The code could not be loaded.
    choose().catch(() => tell(failure(KelvoApiError.noReply(), '')));
  };
  return (
    <KelvoGroupDivided>
      <div ref={row}>
        <ChatDetailModelRow model={model} onClick={onClick} />
      </div>
    </KelvoGroupDivided>
  );
}
