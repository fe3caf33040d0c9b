/*
 * Keeps the projects moving while agents work on them. Each tick first marks notes as read, then
 * starts another task if few are running, and then lets one random running task finish, ask a
 * question or report a step. Running tasks that somebody watches report a step as well. Steps
 * travel two ways: as a push to the project's members, and as work events through the shared
 * watches.
 */
import type { Random } from '../core/random';
import { askAround } from '../projects/coordination';
import type { Task } from '../projects/records';
import { complete, enqueue, startNext } from '../projects/task_changes';
import { blockersOf, needs, taskSession } from '../projects/task_rules';
import { TASK_SUMMARIES, WORK_STEPS } from '../seed/texts/project_plans';
import { questionAbout } from '../seed/texts/task_questions';
import { agentPresence } from '../world/presence';
import type { World } from '../world/world';
import type { Watches } from './session_commands';

const TICK_MS = 12_000;
/** Who is asked when no coordinator is; nobody likes to find more questions than this. */
const ASKED_ID = 'usr_demo';
const MOST_QUESTIONS = 8;

/** Agents move the projects on: they report steps, finish tasks, take the next ones and ask. */
export class ProjectLife {
  private readonly timer: NodeJS.Timeout;

  constructor(
    private readonly world: World,
    private readonly random: Random,
    private readonly watches: Watches,
  ) {
    this.timer = setInterval(() => this.tick(), TICK_MS).unref();
  }

  close(): void {
    clearInterval(this.timer);
  }

  private tick(): void {
    this.readNotes();
    // The list is made before anything changes, so a task begun in this tick is first moved on in
    // a later one. Tasks worked on by somebody who is not an agent are left alone.
    const running = [...this.world.tasks.values()].filter(
      ({ workingSince, assigneeId = '' }) =>
        workingSince !== undefined && this.world.agents.has(assigneeId),
    );
    if (running.length < 3) this.beginAnother();
    if (running.length > 0) this.moveOn(this.random.pick(running));
    // Who looks on sees something happen.
    for (const task of running) {
      const session = taskSession(task);
      if (session && this.watches.isWatched(session)) this.reportStep(task, session.agentId);
    }
  }

  private moveOn(task: Task): void {
    const agent = this.world.user(task.assigneeId ?? '');
    // One draw decides: 0.05 completes the task, 0.15 asks a question and 0.6 reports a step. A
    // draw that would ask also ends as a step if the task has had a reply before or eight
    // questions are already open.
    const fate = this.random.next();
    if (fate < 0.12) complete(this.world, task, agent, this.random.pick(TASK_SUMMARIES));
    else if (fate < 0.2 && !task.lastInputReply && this.openQuestions() < MOST_QUESTIONS) {
      // With options the first one, index 0, is recommended; without them the field stays
      // undefined.
      const question = questionAbout(task.title);
      askAround(this.world, task, ASKED_ID, {
        ...question,
        recommended: question.options && 0,
      });
    } else this.reportStep(task, agent.id);
  }

  private openQuestions(): number {
    return [...this.world.tasks.values()].filter((task) => needs(ASKED_ID, task)).length;
  }

  /** A step shows on the task's card and, tool by tool, to whoever watches the work. */
  private reportStep(task: Task, agentId: string): void {
    const { projectId, taskId } = task;
    // The step is kept on the task before it is pushed, so a later reading of the record shows
    // what members were told.
    task.currentStep = { text: this.random.pick(WORK_STEPS), at: Date.now() };
    const members = this.world.projects.get(projectId)?.members.keys() ?? [];
    const step = { projectId, taskId, agentId, ...task.currentStep };
    this.world.push(members, 'project.task.step', step);
    const session = taskSession(task);
    // Without a session there is nobody to tell tool by tool, and the push to the card was all.
    if (!session) return;
    const tool = { name: this.random.pick(['read', 'edit', 'bash']), argsSummary: task.title };
    // The duration is drawn, not measured: start and end of the tool go out one right after the
    // other.
    const durationMs = this.random.between(300, 9000);
    this.watches.tell(session, { type: 'tool_start', tool });
    this.watches.tell(session, { type: 'tool_end', tool: { ...tool, durationMs, outcome: 'ok' } });
    this.watches.tell(session, { type: 'assistant_text', detail: task.currentStep.text });
  }

  private beginAnother(): void {
    const waiting = [...this.world.tasks.values()].filter(
      (task) => task.status === 'todo' && blockersOf(this.world, task).length === 0,
    );
    if (waiting.length === 0) return;
    const task = this.random.pick(waiting);
    // A task that already has an assignee keeps it; just an unassigned one is given to one of the
    // three.
    task.assigneeId ??= this.random.pick(['agent_aqi', 'agent_xiaoman', 'agent_zhangfang']);
    // The task has to be queued before startNext, which is told the project and the assignee but
    // not the task, and so chooses by itself what begins.
    enqueue(this.world, task, this.world.user('agent_paidan'));
    startNext(this.world, task.projectId, task.assigneeId);
  }

  private readNotes(): void {
    for (const { projectId, taskId, notes } of this.world.tasks.values()) {
      for (const note of notes) {
        if (note.readAt !== undefined) continue;
        // Notes to an offline agent stay unread and are tried again at each tick until the agent
        // is back.
        if (agentPresence(this.world, note.toAgentId).state === 'offline') continue;
        const at = Date.now();
        // Set before the push, because the receipt carries the note itself: members get it with
        // readAt filled in, equal to the receipt's own time.
        note.readAt = at;
        const members = this.world.projects.get(projectId)?.members.keys() ?? [];
        const receipt = { projectId, taskId, noteId: note.noteId, state: 'read', at, note };
        this.world.push(members, 'project.task.note', receipt);
      }
    }
  }
}
