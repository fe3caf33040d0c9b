/*
 * Draws one task as a card on a board: a pressable cover that opens the task and carries the
 * spoken text, and beside it a face for the eye. The card keeps `onOpen` for the cover and hands
 * its other props whole to the header, the live lines and the payload, which choose what to show
 * by the task's status. `onMission` is the switch between the two kinds of board: with it come the
 * offline mark, the work lines and the lane line, without it the plain time, the queue place and
 * the dependencies. A question that is shown takes the place of both the live lines and the
 * payload.
 */
import { useToday } from '../../../core/use_today';
import { ContentSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import type { ProjectTaskView } from '../../../protocol/project_task';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { StatusPill } from '../../../widgets/cards/chat_card_status';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import { KelvoTag } from '../../../widgets/controls/tag';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectResourceRule from '../rules/project_resource_rule';
import * as ProjectWaitRule from '../rules/project_wait_rule';
import { PersonPicture } from './person_picture';
import { ProjectAskLines, ProjectAskPill, type ProjectCardAsk } from './project_card_ask';
import { type ProjectCardHold, ProjectCardHoldLine } from './project_card_hold';
import { ProjectCardNoteLine, ProjectCardWorkLine, ProjectOfflinePill } from './project_card_live';
import { Dependencies, Hindrance, LaneLine, QueuePlace, Summary } from './project_card_payload';
import * as ProjectCardText from './project_card_text';
import * as ProjectLiveText from './project_live_text';
import styles from './project_task_card.module.css';

/** What a card tells besides on the board of missions. */
export interface ProjectCardOnMission extends ProjectCardHold {
  /** Of the open tasks before this one, if all are known. */
  readonly openDepTitles?: readonly string[];
}

interface ProjectTaskCardProps {
  readonly task: ProjectTaskView;
  /**
   * Without one the header reads "未指派" and is marked `data-nobody`.
   */
  readonly assignee?: ProjectPerson;
  readonly missionTitle?: string;
  /** A done task shows what it delivered. */
  readonly withSummary?: boolean;
  /**
   * Its word goes to both the spoken label and the pill, so the two agree. A question in it is
   * shown under the conditions of `showsQuestion`.
   */
  readonly ask?: ProjectCardAsk;
  readonly onMission?: ProjectCardOnMission;
  /** Opens the task. */
  readonly onOpen: (taskId: string) => void;
}

/** A task on a board. It reads the times that move from the work clock of its screen. */
export function ProjectTaskCard({ onOpen, ...card }: ProjectTaskCardProps) {
  const { task, assignee, ask, onMission } = card;
  // An alert on a running task makes the cover a polite live region, so a changed label is read
  // out; otherwise the attribute is left off.
  const { taskId, status, execAlert } = task;
  return (
    <article className={styles.card} data-testid={`card:${taskId}`}>
      {/* Beside what it covers, because that holds buttons of its own. */}
      <Pressable
        kind="object"
        className={styles.cover}
        aria-label={ProjectCardText.spoken(task, {
          askWord: ask?.word,
          assigneeName: assignee?.name,
          isOffline: isOffline(card),
          hold: onMission,
        })}
        aria-live={status === 'in_progress' && execAlert ? 'polite' : undefined}
        onClick={() => onOpen(taskId)}
      />
      <ChatCardChrome.Shell className={styles.face}>
        <div className={styles.content} data-cancelled={status === 'cancelled' || undefined}>
          <div className={styles.title} aria-hidden>
            <ChatCardChrome.Title text={task.title} cancelled={status === 'cancelled'} />
          </div>
          <Header {...card} />
          <LiveLines {...card} />
          {onMission && <ProjectCardHoldLine task={task} names={onMission} />}
          {ask && showsQuestion(card) ? (
            <ProjectAskLines ask={ask} />
          ) : (
            <div aria-hidden>
              <Payload {...card} />
            </div>
          )}
        </div>
      </ChatCardChrome.Shell>
    </article>
  );
}

/**
 * The parts of the face get no `onOpen`: opening the task is left to the cover.
 */
type CardProps = Omit<ProjectTaskCardProps, 'onOpen'>;

function isOffline({ task, onMission }: CardProps): boolean {
  // A stopped task counts as offline on the board of missions alone. Elsewhere this is false, for
  // the label and the pill alike.
  return onMission !== undefined && ProjectLiveText.stopped(task);
}

function Header(card: CardProps) {
  const { task, assignee, missionTitle, onMission } = card;
  // Read even when `Running` takes the place of the time, because a hook must run on every render.
  const today = useToday();
  return (
    <div className={styles.header} aria-hidden>
      <span className={styles.assignee} data-nobody={!assignee || undefined}>
        {assignee && <PersonPicture person={assignee} size={20} />}
        <span className={styles.name}>{assignee?.name ?? '未指派'}</span>
        {assignee?.isAgent && <KelvoTag label="Agent" />}
      </span>
      {task.status === 'in_progress' ? (
        <Running {...card} />
      ) : (
        !onMission && <span className={styles.time}>{ProjectCardText.timeOf(task, today)}</span>
      )}
      {missionTitle && <ChatCardChrome.Chip icon="flag" text={missionTitle} />}
    </div>
  );
}

function Running(card: CardProps) {
  const { task, ask } = card;
  // Also the key of the swap below. A task that goes from running to waiting for input keeps the
  // key `false`; going offline or coming back changes it.
  const offline = isOffline(card);
  // Offline is asked first, so a stopped task that also waits for input shows the offline pill.
  // With no `ask` at hand the ask pill is highlighted.
  return (
    <span className={styles.running}>
      <ContentSwap swapKey={offline} className={styles.status}>
        {offline ? (
          <ProjectOfflinePill />
        ) : task.waitingInput ? (
          <ProjectAskPill
            text={ProjectCardText.statusLabel(task, ask?.word)}
            highlight={ask?.highlight ?? true}
          />
        ) : (
          <StatusPill status="in_progress" />
        )}
      </ContentSwap>
      <ProjectSwarmMarks.Concurrent count={ProjectSwarmRule.concurrentOf(task)} />
    </span>
  );
}

function showsQuestion({ task, ask }: CardProps): boolean {
  const { status, waitingInput, execAlert } = task;
  // An alert overrules the question. A waiting task whose ask has no question gives false too, and
  // then keeps its live lines and its hindrance.
  return status === 'in_progress' && waitingInput && !execAlert && ask?.question !== undefined;
}

/** How long the task has been worked on, and what goes on, unless something else tells of it. */
function LiveLines(card: CardProps) {
  const { task, onMission } = card;
  if (!onMission || !ProjectLiveText.hasWork(task) || showsQuestion(card)) return null;
  // One reason is enough to drop the note; the work line stays.
  const isHindered =
    task.execAlert ||
    task.waitingInput ||
    ProjectResourceRule.waitLineOf(task) ||
    ProjectWaitRule.lineOf(task);
  return (
    <div aria-hidden>
      <ProjectCardWorkLine task={task} />
      {!isHindered && (
        <ProjectCardNoteLine task={task} coordinatorName={onMission.coordinatorName} />
      )}
    </div>
  );
}

/** What the task waits for, or what came of it. */
function Payload({ task, assignee, onMission, withSummary }: CardProps) {
  const { status } = task;
  // The order of these cases matters: running and done tasks are settled before the board is
  // looked at, so neither reaches `laneLine`.
  if (status === 'in_progress') return <Hindrance task={task} />;
  if (status === 'done') return withSummary && <Summary task={task} />;
  // On a mission this branch returns in any case, with or without a line, so the queue place and
  // the dependencies below belong to the other boards.
  if (onMission) {
    const line = ProjectCardText.laneLine(task, onMission);
    return line && <LaneLine task={task} line={line} />;
  }
  if (status === 'queued') return <QueuePlace task={task} assignee={assignee} />;
  // A cancelled task with `blockedBy` of two shows nothing here. The comparison with 0 keeps this
  // a boolean: a bare length of 0 would be rendered by React as the text "0".
  const isBlocked = status === 'todo' && task.blockedBy.length > 0;
  return isBlocked && <Dependencies text={ProjectCardText.depsText(task)} />;
}
