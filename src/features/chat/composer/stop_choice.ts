import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import type { ChatStopTargetVm } from '../model/chat_item_vms';
import { useAgentChoice } from '../sessions/agent_choice';

/** Asks whose work is to end, on tablets beside the send button. */
export function useStopChoice() {
  const choose = useAgentChoice();
  const { metrics } = useOverlayHost();
  return (agents: readonly ChatStopTargetVm[]): Promise<string | undefined> => {
    const { width, height } = metrics.value;
    const anchor = new DOMRect(width - 60, height - 120, 38, 38);
    return choose('停止谁的当前工作？', agents, { anchor });
  };
}
