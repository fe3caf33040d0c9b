import type { KelvoOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { ChatDecisionSheet, type DecisionSheetEnd, padKeyboardGap } from './chat_decision_sheet';
import type { DecisionSheetRequest } from './chat_decisions';
import { DecisionSheetState } from './decision_sheet_state';

/** Resolves with the message that the member wants to see, if any. */
export async function showDecisionSheet(
  overlays: KelvoOverlays,
  request: DecisionSheetRequest,
): Promise<string | undefined> {
  // An open keyboard would come back when the sheet returns the focus.
  (document.activeElement as HTMLElement | null)?.blur();
  const sheet = new DecisionSheetState(request);
  const end = await overlays.showSheet<DecisionSheetEnd>(
    (page) => <ChatDecisionSheet sheet={sheet} page={page} />,
    { glassKind: 'thick', padKeyboardGap, actsAlone: true },
  );
  sheet.dispose();
  // What was dismissed last can still be brought back when the sheet has closed by itself.
  if (end !== 'allDone') request.store.flushDismisses(request.channelId);
  return end === 'allDone' ? undefined : end?.messageId;
}
