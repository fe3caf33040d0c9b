/*
 * Turns one event of a task into a line of Chinese text, with the person who acted, a mention and
 * quoted words where they apply. `activityLine` lets `tell` choose the wording by the event's
 * name, mostly through small helpers, and then decides from `by` whether the actor is shown. What
 * a single event cannot say, such as the question behind an answer or the limit set with a review,
 * comes from a context that has to be built beforehand from the whole list of events. Nothing is
 * kept between calls.
 */
import { stripMarkdown } from '../../../../core/strip_markdown';
import { duration } from '../../../../data/people/background_work_text';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import { optionKey } from '../../needs_me/needs_me_text';
import type { ProjectPerson } from '../../people/project_people';
import * as ProjectFlowText from '../../rules/project_flow_text';
import * as ProjectHoldText from '../../rules/project_hold_text';
import {
  currentQuestion,
  knownActorName,
  type ProjectTaskActivityContext,
} from './activity_context';

/** A question, an answer or a note, the summary of what was delivered, or what has gone wrong. */
type ProjectTaskPayKind = 'ask' | 'ans' | 'sum' | 'alx';

/** What happened to a task, in a line. */
export interface ProjectTaskActivityLine {
  /** Who did it; undefined for what the system did. */
  readonly actor: ProjectPerson | undefined;
  /**
   * Ends with a space when a mention follows, and holds a line break when a task is restarted with
   * somebody else.
   */
  readonly text: string;
  /** Whom the text ends with. */
  readonly mention?: string;
  /** The words that belong to it. */
  readonly pay?: string;
  /**
   * Set together with `pay`, never alone.
   */
  readonly payKind?: ProjectTaskPayKind;
}

/**
 * What `tell` hands to `activityLine`. Without `by` the actor is shown, if need be by the bare id.
 */
type Told = Omit<ProjectTaskActivityLine, 'actor'> & {
  /** `ifKnown`: left out when nobody knows the name. */
  readonly by?: 'actor' | 'ifKnown' | 'system';
};

/** So long a coordinator has for an answer. */
const coordinatorTime = 300_000;

/**
 * The context must come from a list that contains this event, because replies and extended limits
 * are looked up by its id.
 */
export function activityLine(
  event: ProjectTaskEventView,
  context: ProjectTaskActivityContext,
): ProjectTaskActivityLine {
  // `by` is taken out here so that it doesn't end up in the returned line.
  const { by = 'actor', ...line } = tell(event, context);
  const { actorId: id, actorType, actorAvatar: avatarUrl } = event;
  const known = knownActorName(event, context.knownNameOf);
  const name = known ?? id;
  // An unknown `nobody` is still named for a cancelled task, but left out for an added note. An
  // empty id without a known name shows no actor in either case.
  const isTold = name !== '' && (by === 'actor' || (by === 'ifKnown' && known !== undefined));
  const isAgent = actorType === 'agent';
  return { ...line, actor: isTold ? { id, name, isAgent, avatarUrl } : undefined };
}

function tell(event: ProjectTaskEventView, context: ProjectTaskActivityContext): Told {
  const { limitMinutes, note } = event;
  switch (event.event) {
    case 'created':
      return { text: '创建任务' };
    case 'queued':
      return { by: 'system', text: queuedText(event) };
    case 'started':
      return { text: event.autoStarted ? '开工 · 队首自动开工' : '开工' };
    case 'completed': {
      const summary = event.summaryPreview;
      if (!summary) return { text: '完成任务' };
      return { text: '完成任务并提交交付总结', pay: stripMarkdown(summary), payKind: 'sum' };
    }
    case 'cancelled':
      return { text: cancelledText(event, context) };
    case 'reopened':
      return { text: '打回任务，回到待办' };
    case 'execAlert':
      return { by: 'system', text: '任务执行异常', pay: alertText(event), payKind: 'alx' };
    case 'execRecovered':
      return { by: 'system', text: '任务已恢复推进' };
    case 'inputRequested':
      return asked(event, context);
    case 'inputReplied':
      return { text: repliedText(event, context), ...answer(event.replyText) };
    case 'inputEscalated':
      return { ...escalated(event), ...answer(note) };
    case 'overLimit':
      return { by: 'system', text: overLimitText(event, context) };
    case 'limitChanged':
      // A change without minutes means that the limit was taken away.
      if (limitMinutes === undefined) return { text: '取消了上限' };
      return { text: `把上限改成 ${ProjectFlowText.limit(limitMinutes)}` };
    case 'limitReviewed': {
      // Found only if the same actor changed the limit within a second of the review; otherwise
      // the line just says that somebody looked.
      const minutes = context.extendedTo.get(event.eventId);
      const extended = minutes === undefined ? '' : ` · ${ProjectFlowText.extendedTo(minutes)}`;
      return { text: `看过${extended}`, ...answer(note) };
    }
    case 'noteAdded':
      return { by: 'ifKnown', text: '补了一句话', ...answer(note) };
    case 'edited':
      return { by: 'ifKnown', text: editedText(event.changedFields) };
    case 'reassigned':
      return { by: 'ifKnown', text: reassignedText(event, context) };
    case 'held':
      return { by: 'system', text: ProjectHoldText.rowHeld(releaserOf(context)) };
    case 'released':
      if (event.routeKind === 'auto') return { by: 'system', text: '下游都取消了，不用放行' };
      return { by: 'ifKnown', text: releasedText(event, context), ...answer(note) };
    // Names that no case lists still get a line, so an unfamiliar kind of event doesn't break the
    // list.
    default:
      return { text: '更新了任务' };
  }
}

/**
 * Gives an empty object for a missing or empty text, so spreading it leaves the line without `pay`
 * and `payKind`.
 */
const answer = (text: string | undefined): Partial<Told> =>
  text ? { pay: text, payKind: 'ans' } : {};

function queuedText({ queuePosition }: ProjectTaskEventView): string {
  if (queuePosition === undefined) return '进入项目队列';
  return `进入项目队列 · 前方还有 ${queuePosition} 个任务`;
}

function cancelledText(
  { causeTaskId, taskId }: ProjectTaskEventView,
  { task }: ProjectTaskActivityContext,
): string {
  // A task that is its own cause was cancelled directly, not along with another.
  if (!causeTaskId || causeTaskId === taskId) return '取消任务';
  // The title is known only for tasks among this one's `deps`; other causes get the general
  // wording.
  const cause = task?.deps?.findLast((dep) => dep.taskId === causeTaskId);
  return cause ? `取消任务 · 因取消「${cause.title}」一起取消` : '取消任务 · 随上游一起取消';
}

function alertText({ redispatchCount: count }: ProjectTaskEventView): string {
  const tries = count === undefined ? '' : `已自动重唤 ${count} 次 · `;
  return `连续 3 次未能推进 · ${tries}持续自动重试`;
}

function asked(event: ProjectTaskEventView, context: ProjectTaskActivityContext): Told {
  // Defined only for the latest ask, and only while the task waits. Older questions therefore
  // don't borrow the target or the words of the current one.
  const open = currentQuestion(event, context);
  const targetId = open ? context.task?.waitingTargetId : undefined;
  const target = event.inputTargetName ?? (context.knownNameOf(targetId) || targetId);
  const question = event.question ?? open;
  return {
    text: target ? '请求人工输入 · 提问给 ' : '请求人工输入',
    mention: target || undefined,
    ...(question && { pay: question, payKind: 'ask' }),
  };
}

/**
 * An answer by the coordinator's agent gets a short form with the time it took. Other answers list
 * the choice, whether the coordinator was passed over, and the time.
 */
function repliedText(event: ProjectTaskEventView, { replies }: ProjectTaskActivityContext): string {
  const { optionLabel, durationMs, ts } = event;
  const { askTs, coordinatorName, escalated, options } = replies.get(event.eventId) ?? {};
  // Compared with undefined because an empty name still means that the coordinator was asked.
  if (coordinatorName !== undefined && event.actorType === 'agent') {
    // Stands in when the event has no duration: asked at 0 and answered at 90,000 gives 90
    // seconds. An answer dated before its question gives no time rather than a negative one.
    const sinceAsked = askTs === undefined || ts < askTs ? undefined : ts - askTs;
    const took = durationMs ?? sinceAsked;
    return took === undefined ? '答了' : `答了 · 用了 ${duration(took)}`;
  }
  // Parts that don't apply are undefined, false or empty and get filtered out; if none is left,
  // the general wording takes their place. Once the question was escalated, nobody is said to have
  // gone ahead of the coordinator.
  const parts = [
    optionLabel && chosenText(optionLabel, options),
    coordinatorName !== undefined && !escalated && `没等${coordinatorName || '协调者'}`,
    durationMs !== undefined && `用了 ${duration(durationMs)}`,
  ].filter(Boolean);
  return `回答提问 · ${parts.join(' · ') || '已注入执行会话，任务回到进行中'}`;
}

function chosenText(label: string, options: readonly string[] = []): string {
  const index = options.indexOf(label);
  // With the options 左 and 右, choosing 右 has index 1 and is told as B. A label that was not
  // offered is quoted.
  return index < 0 ? `选了「${label}」` : `选了 ${optionKey(index)}`;
}

/**
 * Without a target's name the text itself ends in 人 and there is no mention.
 */
function escalated({ routeKind, inputTargetName }: ProjectTaskEventView): Told {
  const text = `${escalationReason(routeKind)}转给 `;
  return inputTargetName ? { text, mention: inputTargetName } : { text: `${text}人` };
}

/**
 * Put before 转给. For a timeout or an unavailable coordinator it names the platform as the one who
 * passes the question on; otherwise it is empty, and the actor in front of the text does so.
 */
function escalationReason(routeKind: string | undefined): string {
  if (routeKind === 'timeout') return `${duration(coordinatorTime)}没接，平台`;
  return routeKind === 'unavailable' ? '暂时接不了，平台' : '';
}

function overLimitText(
  { limitLevel, limitMinutes }: ProjectTaskEventView,
  { task, coordinator }: ProjectTaskActivityContext,
): string {
  const over = limitLevel === 2 ? '超过上限 2 倍' : '已超上限';
  const limit = limitMinutes === undefined ? '' : `（${ProjectFlowText.limit(limitMinutes)}）`;
  // Somebody is called only for a task of a mission, and only once the events have shown a
  // coordinator.
  const isCalled = task?.missionId !== undefined && coordinator;
  return `${over}${limit}${isCalled ? ` · 叫 ${coordinator} 来看` : ''}`;
}

/**
 * A Map rather than a plain object, which would also find inherited keys such as `constructor`.
 */
const fieldNames = new Map([
  ['title', '标题'],
  ['content', '正文'],
]);

function editedText(changedFields = ''): string {
  // Fields without a name here are dropped: ' content ,title,constructor' becomes 正文、标题, and
  // `limit` alone leaves the general wording.
  const fields = changedFields.split(',').flatMap((field) => fieldNames.get(field.trim()) ?? []);
  return fields.length > 0 ? `改了任务书：${fields.join('、')}` : '改了任务书';
}

function reassignedText(
  { fromId, targetId, routeKind }: ProjectTaskEventView,
  { knownNameOf }: ProjectTaskActivityContext,
): string {
  const from = knownNameOf(fromId);
  // No target means unassigned, whereas a target whose name is unknown gives undefined, and the
  // wording then leaves the person out instead of showing an id.
  const to = targetId ? knownNameOf(targetId) : '未指派';
  if (routeKind === 'restart') {
    const stopped = from ? `${from} 的执行已停，` : '';
    return `${restartedText(from, to)}\n${stopped}上限重新计`;
  }
  if (!to) return '换了负责人';
  return from ? `把负责人从 ${from} 换成 ${to}` : `把负责人换成 ${to}`;
}

function restartedText(from: string | undefined, to: string | undefined): string {
  if (!to) return '把这张单换人重做';
  return from ? `把这张单从 ${from} 换给 ${to} 重做` : `把这张单换给 ${to} 重做`;
}

/** Who lets the tasks after this one begin. */
function releaserOf(context: ProjectTaskActivityContext): string | undefined {
  const { task, knownNameOf, coordinatorKnown } = context;
  if (!task) return undefined;
  if (task.missionId === undefined) return knownNameOf(task.creatorId);
  // Falls back on the name known from the events, not on `coordinator`, which may be an id.
  return knownNameOf(task.coordinatorId) ?? coordinatorKnown;
}

function releasedText(
  { durationMs, ts }: ProjectTaskEventView,
  { task }: ProjectTaskActivityContext,
): string {
  const release = task?.hold.holdRelease;
  // Only of the last release is it known what rework it began.
  const isLast = release && !release.auto && release.heldMs === durationMs && ts >= release.at;
  // A task held for 60,000 ms whose release lists two rework tasks gives 2 for an event with the
  // same duration. An event with 30,000 gives 0 and the plain wording.
  const reworks = isLast ? release.reworkTaskIds.length : 0;
  const text = reworks > 0 ? `补了 ${reworks} 张返修单后放行` : '放行';
  return durationMs === undefined ? text : `${text} · ${ProjectFlowText.stopped(durationMs)}`;
}
