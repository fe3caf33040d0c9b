import { useEffect, useRef } from 'react';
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

/**
 * Lets the member answer an agent's question; the sheet closes once the server has the answer. `isAnswered`: the card
 * says that somebody has answered.
 */
export function useReplyInput(isAnswered: boolean) {
  const overlays = useOverlays();
  const client = useProvider(DataProviders.restClient);
  const edits = useProvider(keptEdits);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  /** Closes the sheet if it was the answer that is on its way, or seemed lost. */
  const lookAgain = useRef<() => Promise<void>>(undefined);
  /** The last one that was opened. */
  const sheet = useRef<PageEntry<void>>(undefined);
  useEffect(() => {
    if (isAnswered) void lookAgain.current?.();
  }, [isAnswered]);
  return (request: SystemEventPayload, { id, ts: since }: Pick<Message, 'id' | 'ts'>): void => {
    const { taskId, agentName, question = '' } = request;
    if (!taskId) return;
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
              sheet.current = page;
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
                sheet.current?.pop();
              };
              // Also before the call ends: on a connection that broke, that takes long.
              lookAgain.current = async () => {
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
