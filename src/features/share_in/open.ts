import type { PageStack } from '../../motion/pages/page_stack';
import { codeForTap } from '../../widgets/code_for_tap';
import { ViewOnDemand } from '../../widgets/on_demand';
import type { ForwardSource } from './share_send_source';

/** Tells a signed-out member how much waits to be sent. */
export const sharePendingPill = new ViewOnDemand<object>(async () => {
  const { SharePendingPill } = await import('./share_pending_pill');
  return SharePendingPill;
});

const loadSend = codeForTap(() => import('./share_send_sheet'));

/** Has the member choose a chat and forwards a message there; whether it was done. */
export async function forwardMessage(
  stack: PageStack,
  source: Omit<ForwardSource, 'kind'>,
): Promise<boolean> {
  const code = await loadSend(stack);
  return Boolean(await code?.showShareSend(stack, { kind: 'forward', ...source }));
}
