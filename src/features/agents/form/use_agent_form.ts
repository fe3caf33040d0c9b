import { useRef } from 'react';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useRootStack } from '../../../motion/pages/page_context';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { useToast } from '../../../widgets/overlays/overlay_context';

/** Opens the form for a new agent of the member, or for one of theirs; resolves once it is closed. */
export function useAgentForm(): (agent?: AgentArchiveView) => Promise<void> {
  const stack = useRootStack();
  const toast = useToast();
  const isOpening = useRef(false);
  return async (agent) => {
    if (isOpening.current) return;
    isOpening.current = true;
    const loading = import('./agent_form_sheet').catch(() => undefined);
    const loaded = await loading;
    isOpening.current = false;
    if (loaded) await stack.push(loaded.agentFormRoute(agent));
    else toast.show('alert', KelvoApiError.noReply().error, { failed: true });
  };
}
