/*
 * Plays the coordinators by polling: every five seconds it goes over all tasks, then over all
 * missions, and acts on whatever has waited long enough. For a task in an active mission it looks
 * at one matter per tick: an open question first, else the time limit, else a hold. The delays are
 * measured from stamps on the records themselves, and the changes are made by the functions of the
 * projects folder. The life itself remembers just the fate dealt to each question.
 */
import { answerForPerson, callToTask, extendLimit, passOn } from '../projects/coordination';
import { nudge, wrapUp } from '../projects/mission_changes';
import { wrapupOf } from '../projects/mission_view';
import type { Mission, Task, TaskQuestion } from '../projects/records';
import { release } from '../projects/task_changes';
import { isWithCoordinator, limitLevel, missionOf } from '../projects/task_rules';
import type { World } from '../world/world';

const TICK_MS = 5000;
const MINUTE = 60_000;

/** What becomes of one question after the other, so that all of it is seen. */
const WAYS = ['answered', 'passedOn', 'missed'] as const;

/** How long the coordinator takes for what. */
const ANSWER_MS = 2 * MINUTE;
const PASS_ON_MS = 3 * MINUTE;
/** After this the service itself passes a question on. */
const MISSED_MS = 5 * MINUTE;
const REVIEW_MS = 2 * MINUTE;
const RELEASE_MS = 5 * MINUTE;
const WRAP_UP_MS = 8 * MINUTE;
const WRAP_UP_AFTER_NUDGE_MS = MINUTE / 3;
/** So long does the service wait before it reminds the coordinator. */
const AUTO_NUDGE_MS = 4 * MINUTE;

/** Coordinators look after their missions: questions, limits, what was held back, and the end. */
export class CoordinatorLife {
  private readonly timer: NodeJS.Timeout;
  /**
   * Keyed by the question object, so a question keeps its way from tick to tick, and its entry can
   * be collected together with it.
   */
  private readonly ways = new WeakMap<TaskQuestion, (typeof WAYS)[number]>();
  private questions = 0;

  constructor(private readonly world: World) {
    this.timer = setInterval(() => this.tick(), TICK_MS).unref();
  }

  close(): void {
    clearInterval(this.timer);
  }

  private tick(): void {
    const now = Date.now();
    for (const task of this.world.tasks.values()) {
      const mission = missionOf(this.world, task);
      if (mission?.status !== 'active') continue;
      // A question that lies with the coordinator comes before the limit, so a running task is not
      // called to account while it waits for that answer.
      if (task.question && isWithCoordinator(task)) this.lookAtQuestion(task, task.question, now);
      else if (task.status === 'in_progress') this.lookAtLimit(task, now);
      else if (task.heldSince !== undefined && now - task.heldSince > RELEASE_MS) {
        const coordinator = this.world.user(mission.coordinatorAgentId);
        release(this.world, task, coordinator, '对过一遍，没有问题，往下做吧');
      }
    }
    for (const mission of this.world.missions.values()) this.lookAtEnd(mission, now);
  }

  private lookAtQuestion(task: Task, question: TaskQuestion, now: number): void {
    // The first question seen is answered, the second passed on, the third missed, and the fourth
    // answered again. The remainder stays within WAYS, so the last fallback merely satisfies the
    // type checker.
    const way = this.ways.get(question) ?? WAYS[this.questions++ % WAYS.length] ?? 'answered';
    this.ways.set(question, way);
    const waited = now - question.since;
    const { options, recommended = 0 } = question;
    // Answered and passed-on questions meet their own shorter delay first, so the timeout at the
    // end is reached by missed ones alone.
    if (way === 'answered' && waited > ANSWER_MS) {
      const choice = options?.[recommended] ?? '先按现在的做法，做完再看要不要改';
      answerForPerson(this.world, task, choice);
    } else if (way === 'passedOn' && waited > PASS_ON_MS) {
      // Without options there is nothing to point at, so the suggestion stays undefined. Otherwise
      // it is the index of the recommended option, 0 by default.
      const note = '这件事会影响用户，我定不了';
      passOn(this.world, task, { by: 'coordinator', note, suggestion: options && recommended });
    } else if (waited > MISSED_MS) passOn(this.world, task, { by: 'timeout' });
  }

  private lookAtLimit(task: Task, now: number): void {
    const { coordinatorNote: note } = task;
    // Two stages: the first tick over the limit calls the coordinator, and a tick more than two
    // minutes after that note grants 60 minutes more. A note of another kind, such as an earlier
    // review, starts again with a call.
    if (limitLevel(task, now) === 0) return;
    if (note?.kind !== 'called') callToTask(this.world, task);
    else if (now - note.at > REVIEW_MS) {
      extendLimit(this.world, task, '方向是对的，只差最后一轮验证', 60);
    }
  }

  private lookAtEnd(mission: Mission, now: number): void {
    const wrapup = wrapupOf(this.world, mission);
    if (!wrapup) return;
    const waited = now - wrapup.pendingSince;
    // Automatic nudges carry no byId and are passed over here, so the service's own reminder does
    // not hasten the end.
    const nudged = mission.nudges.findLast(({ byId }) => byId);
    const isAsked = nudged !== undefined && now - nudged.at > WRAP_UP_AFTER_NUDGE_MS;
    if (waited > WRAP_UP_MS || isAsked) wrapUp(this.world, mission);
    else if (waited > AUTO_NUDGE_MS && wrapup.autoNudges === 0) nudge(this.world, mission);
  }
}
