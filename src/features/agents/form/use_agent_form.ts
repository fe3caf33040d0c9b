import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useRootStack } from '../../../motion/pages/page_context';
import { codeForTap } from '../../../widgets/code_for_tap';
import { useToast } from '../../../widgets/overlays/overlay_context';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';

const loadForm = codeForTap(() => import('./agent_form_sheet'));

/** Opens the form for a new agent of the member, or for one of theirs; resolves once it is closed. */
export function useAgentForm(): (agent?: AgentArchiveCell) => Promise<void> {
  const stack = useRootStack();
  const toast = useToast();
  return async (agent) => {
    try {
      const code = await loadForm(stack);
      if (code) await stack.push(code.agentFormRoute(agent));
    } catch {
      toast.show('alert', KelvoApiError.noReply().error, { failed: true });
    }
  };
}
