import type { ReactNode } from 'react';
import { Pressable } from '../../../motion/pressable';
import { SystemEventPayload } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { ChatCardSwap } from '../../../widgets/cards/chat_card_swap';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as ChatMessageTime from '../model/chat_message_time';
import { prepareReplyInput, taskLineOf, useReplyInput } from '../replies/reply_input';
import type { ChatMessageViewProps } from '../rows/message_views';
import styles from './chat_input_request_card.module.css';

/** An agent's question about its task; a tap answers it while it waits. */
export function ChatInputRequestCard({ vm }: ChatMessageViewProps) {
  const request = SystemEventPayload.fromJson(vm.message.cardPayload);
  const { taskId, question, inputState = 'waiting' } = request;
  const waiting = inputState === 'waiting';
  const answered = inputState === 'answered';
  const answer = useReplyInput(vm.message, answered);
  const canAnswer = waiting && Boolean(taskId);
  return (
    // The same element in every state, so that a change is seen to happen.
    <Pressable
      kind="object"
      className={styles.card}
      role={canAnswer ? undefined : 'none'}
      aria-label={canAnswer ? '回答提问' : undefined}
      onPointerDown={prepareReplyInput}
      onClick={canAnswer ? () => answer(request) : undefined}
    >
      <ChatCardChrome.Shell className={waiting || answered ? '' : styles.over}>
        <ChatCardSwap kind="swap" swapKey={answered}>
          <ChatCardChrome.Head
            icon={answered ? 'ok' : 'circleHelp'}
            tone={answered ? 'ok' : 'warn'}
            trailing={ChatMessageTime.timeOfDay(vm.message.ts)}
          >
            {answered ? '提问已有回答' : '请求人工输入'}
          </ChatCardChrome.Head>
        </ChatCardSwap>
        <div className={styles.task}>
          <ChatCardChrome.Chip text={taskLineOf(request)} className={styles.chip} />
        </div>
        {question && <div className={styles.question}>{question}</div>}
        <ChatCardSwap kind="land" swapKey={inputState}>
          {waiting ? (
            <Waiting targetName={request.targetName} canAnswer={canAnswer} />
          ) : (
            <ChatCardChrome.Note>
              {answered ? (
                <Answered request={request} />
              ) : (
                (voidTexts.get(inputState) ?? '不再等待回答')
              )}
            </ChatCardChrome.Note>
          )}
        </ChatCardSwap>
      </ChatCardChrome.Shell>
    </Pressable>
  );
}

const voidTexts = new Map([
  ['superseded', '已被新提问覆盖 · 以最新提问为准'],
  ['cancelled', '任务已取消 · 不再等待回答'],
  ['completed', '任务已完成 · 不再等待回答'],
  ['reassigned', '任务已改派 · 不再等待回答'],
]);

/** The button is only a sign: the whole card takes the tap. */
function Waiting({
  targetName,
  canAnswer,
}: {
  targetName: string | undefined;
  canAnswer: boolean;
}) {
  return (
    <div className={styles.waiting}>
      <span className={styles.target}>{targetName !== undefined && `@${targetName}`}</span>
      {canAnswer && <span className={styles.answer}>回答</span>}
    </div>
  );
}

function Answered({ request }: { request: SystemEventPayload }): ReactNode {
  const { inputAnsweredByName, inputAnsweredById, inputAnsweredAt } = request;
  return (
    <>
      <span className={styles.check}>
        <KelvoLineIcon kind="check" size={14} />
      </span>
      <b>{inputAnsweredByName ?? inputAnsweredById}</b> 已回答
      {inputAnsweredAt !== undefined && ` · ${ChatMessageTime.timeOfDay(inputAnsweredAt)}`}
    </>
  );
}
