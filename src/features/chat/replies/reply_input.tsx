import { useEffect } from 'react';
import { type Provider, provider } from '../../../core/providers';
import { useProvider } from '../../../core/use_provider';
import { soonOrNever } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import { isOther, keptEdits } from '../../../data/kept_edits';
import { answeredTask } from '../../../data/projects/answered_task';
import type { PageEntry } from '../../../motion/pages/page_stack';
import type { SystemEventPayload } from '../../../protocol/card_payloads';
import type { Message } from '../../../protocol/message';
import { OnDemand, ViewOnDemand } from '../../../widgets/on_demand';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { ReplyInputSheetProps } from './reply_input_sheet';

const replyInputSheet = new ViewOnDemand<ReplyInputSheetProps>(async () => {
  const { ChatReplyInputSheet } = await import('./reply_input_sheet');
  return ChatReplyInputSheet;
});

/** Called as a finger comes down: the code is there once it is lifted, and the sheet comes in whole. */
export function prepareReplyInput(): void {
  replyInputSheet.load().catch(() => {});
}

interface ReplySheet {
  /** The last one that was opened. */
  page?: PageEntry<void>;
  /** Closes it if it was the answer that is on its way, or seemed lost. */
  lookAgain?: () => Promise<void>;
}

/** By the question's message: its card can be shown anew while the answer is on its way. */
const replySheets: Provider<Map<string, ReplySheet>> = provider('replySheets', (ref) => {
  const sheets = new Map<string, ReplySheet>();
  DataProviders.onSignOut(ref, () => sheets.clear());
  return sheets;
});

/**
 * Lets the member answer an agent's question; the sheet closes once the server has the answer. `isAnswered`: the card
 * says that somebody has answered.
 */
export function useReplyInput({ id, ts: since }: Pick<Message, 'id' | 'ts'>, isAnswered: boolean) {
  const overlays = useOverlays();
  const client = useProvider(DataProviders.restClient);
  const edits = useProvider(keptEdits);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const sheets = useProvider(replySheets);
  useEffect(() => {
    if (isAnswered) void sheets.get(id)?.lookAgain?.();
  }, [sheets, id, isAnswered]);
  return (request: SystemEventPayload): void => {
    const { taskId, agentName, question = '' } = request;
    if (!taskId) return;
    const sheet = sheets.get(id) ?? {};
    sheets.set(id, sheet);
    const keptId = `reply.${id}`;
    void overlays.showSheet(
      (page) => (
        <OnDemand
          of={replyInputSheet}
          props={{
            agentName,
            question,
            context: taskLineOf(request),
            begun: () => {
              sheet.page = page;
              return edits.of(keptId);
            },
            onChange: (answer) => edits.keep(keptId, answer, ''),
            submit: async (answer) => {
              const sent = { taskId, since, memberId, text: answer };
              let isTaken = false;
              const hasArrived = async () => {
                if (!isTaken && (await soonOrNever(answeredTask(client, sent)))) isTaken = true;
                return isTaken;
              };
              // What was written since, in a sheet that was opened anew, stays there.
              const close = async () => {
                if (isOther((await edits.of(keptId)) ?? answer, answer)) return;
                edits.forget(keptId);
                sheet.page?.pop();
              };
              // Also before the call ends: on a connection that broke, that takes long.
              sheet.lookAgain = async () => {
                if (await hasArrived()) await close();
              };
              try {
                await client.replyTaskInput(taskId, answer);
                isTaken = true;
              } catch (error) {
                // Sent again, it is refused for having arrived before.
                if (!(await hasArrived())) throw error;
              }
              await close();
            },
            onClose: () => page.pop(),
          }}
        />
      ),
      { glassKind: 'thick' },
    );
  };
}

/** What the question is about. */
export function taskLineOf({ taskTitle = '任务', projectName }: SystemEventPayload): string {
  return projectName ? `${taskTitle} · ${projectName}` : taskTitle;
}
