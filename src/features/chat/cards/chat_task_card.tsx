/*
 * Shows one event of a project task as a chat card, or the task as it stands now when the card is
 * live. The payload is parsed on each render and reduced by stateOf to a small state, from which
 * the head, the pill and the extras below take what they show. The parts that can change sit in a
 * ChatCardSwap, whose key is built from the values that decide their look. A key must therefore
 * grow with any new value that its content depends on.
 */
import type { ReactNode } from 'react';
import { Pressable } from '../../../motion/pressable';
import { ProjectTaskCardPayload } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { StatusPill } from '../../../widgets/cards/chat_card_status';
import { ChatCardSwap } from '../../../widgets/cards/chat_card_swap';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { useOpenProject } from '../../project/project_opener';
import * as ChatMessageTime from '../model/chat_message_time';
import type { ChatMessageViewProps } from '../rows/message_views';
import styles from './chat_task_card.module.css';
import { TaskExtras } from './chat_task_extras';
import { type ChatTaskState, isLive, stateOf } from './chat_task_state';

/** What happened to a task of a project; a tap leads to the task. */
export function ChatTaskCard({ vm }: ChatMessageViewProps) {
  const openProject = useOpenProject();
  const card = ProjectTaskCardPayload.fromJson(vm.message.cardPayload);
  // The empty default gives the picture lookup below a string even when nobody is assigned.
  const { projectId, taskId, taskTitle, assigneeId = '' } = card;
  const face = (
    <Face card={card} sentAt={vm.message.ts} assigneeAvatar={vm.cardAvatars.get(assigneeId)} />
  );
  // Opening the task takes both ids; without either the face is shown alone.
  if (!projectId || !taskId) return face;
  return (
    <Pressable
      kind="object"
      className={styles.card}
      aria-label={`任务「${taskTitle}」，查看任务详情`}
      onClick={() => openProject({ projectId, taskId })}
    >
      {face}
    </Pressable>
  );
}

function Face({
  card,
  sentAt,
  assigneeAvatar,
}: {
  card: ProjectTaskCardPayload;
  sentAt: number;
  assigneeAvatar: string | undefined;
}) {
  const state = stateOf(card);
  const { event, taskTitle, projectName } = card;
  // Part of the key of the head: when a question is answered it goes from `inputRequested|false`
  // to `inputRequested|true`, though the event stays the same.
  const answered = state.answer === 'given';
  // An answer turns the sign of a question from the warning to the tick. `as const` keeps the pair
  // a tuple of literals, as signOf returns it.
  const [icon, tone] =
    event === 'inputRequested' && answered ? (['ok', 'ok'] as const) : signOf(event);
  return (
    <ChatCardChrome.Shell>
      <ChatCardSwap kind="swap" swapKey={`${event}|${state.asks && answered}`}>
        <ChatCardChrome.Head
          icon={icon}
          tone={tone}
          trailing={ChatMessageTime.timeOfDay(card.ts || sentAt)}
        >
          <Narrative card={card} />
        </ChatCardChrome.Head>
      </ChatCardSwap>
      <ChatCardChrome.Title text={taskTitle} cancelled={state.status === 'cancelled'} />
      <div className={styles.meta}>
        <Assignee card={card} avatarUrl={assigneeAvatar} />
        <Status card={card} state={state} />
        <ChatCardChrome.Chip text={projectName} />
      </div>
      <TaskExtras card={card} state={state} />
    </ChatCardChrome.Shell>
  );
}

/**
 * Events without a case, 'created' among them, get the neutral dot.
 */
function signOf(event: string): readonly [KelvoLineIconKind, ChatCardChrome.ChatCardTone] {
  switch (event) {
    case 'queued':
      return ['clock', 'mute'];
    case 'started':
      return ['circlePlay', 'plain'];
    case 'completed':
      return ['ok', 'ok'];
    case 'cancelled':
      return ['circleX', 'mute'];
    case 'reopened':
      return ['redo', 'mute'];
    case 'execAlert':
      return ['retry', 'bad'];
    case 'inputRequested':
      return ['circleHelp', 'warn'];
    case 'inputReplied':
      return ['quoteBubble', 'plain'];
    default:
      return ['circleDot', 'mute'];
  }
}

/**
 * 'queued' is absent because its sentence contains the name of the assignee and is built in
 * Narrative.
 */
const narratives = new Map([
  ['created', '创建了任务'],
  ['started', '开始了任务'],
  ['completed', '完成了任务'],
  ['cancelled', '取消了任务'],
  ['reopened', '打回了任务'],
  ['execAlert', '任务执行异常'],
  ['inputRequested', '在任务中等待输入'],
  ['inputReplied', '回答了任务提问'],
]);

function Narrative({ card }: { card: ProjectTaskCardPayload }): ReactNode {
  const { event, assigneeName } = card;
  if (event !== 'queued') {
    // An event without a text is told as an update on a live card and as a creation on any other.
    return narratives.get(event) ?? (isLive(card) ? '更新了任务' : '创建了任务');
  }
  return (
    <>
      已进入 <b>{assigneeName}</b> 的项目队列
    </>
  );
}

function Assignee({
  card: { assigneeId, assigneeName = '' },
  avatarUrl,
}: {
  card: ProjectTaskCardPayload;
  avatarUrl: string | undefined;
}) {
  // The attribute is left out altogether when there is an assignee, since undefined removes it;
  // the styles can then test for its presence.
  return (
    <span className={styles.assignee} data-nobody={!assigneeId || undefined}>
      <ChatCardChrome.Avatar id={assigneeId} name={assigneeName} size={20} avatarUrl={avatarUrl} />
      <span>{assigneeId ? `${assigneeName} 负责` : '未指派'}</span>
    </span>
  );
}

/** Nothing for a question that nobody waits for any more. */
function Status({ card, state }: { card: ProjectTaskCardPayload; state: ChatTaskState }) {
  const { status, waiting, asks, answer } = state;
  // `asks` is false on a live card, so this hides the pill and the concurrency mark only on cards
  // that stand for a question.
  if (asks && answer === 'void') return null;
  // Makes a missing value a plain false. In the key below, undefined would join as an empty text,
  // and going from undefined to false would look like a change.
  const autoStarted = card.autoStarted === true;
  const answered = answer === 'given';
  // The key names all that chooses the pill. An answer to a waiting question takes it from
  // `in_progress|true|false|false|true` to `in_progress|false|false|true|true`, so the new pill
  // pops in.
  return (
    <span className={styles.status}>
      <ChatCardSwap
        kind="pop"
        swapKey={[status, waiting, autoStarted, answered, asks].join('|')}
        className={styles.pill}
      >
        {asks && answered ? (
          <StatusPill status="done" doneLabel="已回答" />
        ) : (
          <StatusPill status={status} waiting={waiting} autoStarted={autoStarted} />
        )}
      </ChatCardSwap>
      <ProjectSwarmMarks.Concurrent
        count={ProjectSwarmRule.concurrentFor(status, card.concurrentCount)}
      />
    </span>
  );
}
