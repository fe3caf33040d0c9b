import type { Random } from '../core/random';
import type { Task } from '../projects/records';
import { ask, complete, enqueue, startNext } from '../projects/task_changes';
import { taskSession } from '../projects/task_rules';
import { TASK_QUESTIONS, TASK_SUMMARIES, WORK_STEPS } from '../seed/texts/project_plans';
import type { World } from '../world/world';
import type { Watches } from './session_commands';

const TICK_MS = 12_000;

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
    const fate = this.random.next();
    if (fate < 0.12) complete(this.world, task, agent, this.random.pick(TASK_SUMMARIES));
    else if (fate < 0.16) {
      const { ask: text, options } = this.random.pick(TASK_QUESTIONS);
      ask(this.world, task, { text, options, recommended: options && 0, targetId: 'u_demo' });
    } else this.reportStep(task, agent.id);
  }

  /** A step shows on the task's card and, tool by tool, to whoever watches the work. */
  private reportStep(task: Task, agentId: string): void {
    const { projectId, taskId } = task;
    task.currentStep = { text: this.random.pick(WORK_STEPS), at: Date.now() };
    const members = this.world.projects.get(projectId)?.members.keys() ?? [];
    const step = { projectId, taskId, agentId, ...task.currentStep };
    this.world.push(members, 'project.task.step', step);
    const session = taskSession(task);
    if (!session) return;
    const tool = { name: this.random.pick(['read', 'edit', 'bash']), argsSummary: task.title };
    const durationMs = this.random.between(300, 9000);
    this.watches.tell(session, { type: 'tool_start', tool });
    this.watches.tell(session, { type: 'tool_end', tool: { ...tool, durationMs, outcome: 'ok' } });
    this.watches.tell(session, { type: 'assistant_text', detail: task.currentStep.text });
  }

  private beginAnother(): void {
    const waiting = [...this.world.tasks.values()].filter((task) => task.status === 'todo');
    if (waiting.length === 0) return;
    const task = this.random.pick(waiting);
    task.assigneeId ??= this.random.pick(['agent_aqi', 'agent_xiaoman', 'agent_zhangfang']);
    enqueue(this.world, task, this.world.user('agent_paidan'));
    startNext(this.world, task.projectId, task.assigneeId);
  }

  private readNotes(): void {
    for (const { projectId, taskId, notes } of this.world.tasks.values()) {
      for (const note of notes) {
        if (note.readAt !== undefined) continue;
        const at = Date.now();
        note.readAt = at;
        const members = this.world.projects.get(projectId)?.members.keys() ?? [];
        const receipt = { projectId, taskId, noteId: note.noteId, state: 'read', at, note };
        this.world.push(members, 'project.task.note', receipt);
      }
    }
  }
}
