/*
 * Builds whole task views from a few given facts, and holds an agent and a list of names to go
 * with them.
 */
import { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectTaskClock } from '../../../protocol/project_task_clock';
import { ProjectTaskHold } from '../../../protocol/project_task_hold';
import type { ProjectPerson } from '../people/project_people';

/** Made-up tasks, for the gallery and for tests. The member is "usr_me". */

type TaskFacts = Omit<Partial<ProjectTaskView>, 'clock' | 'hold'> & {
  readonly clock?: Partial<ProjectTaskClock>;
  readonly hold?: Partial<ProjectTaskHold>;
};

/**
 * The facts are spread after the defaults, so an explicit `assigneeId: undefined` does remove the
 * assignee. `clock` and `hold` are taken out first, because they are partial and must be completed
 * on their own.
 */
export function sampleTask({ clock = {}, hold = {}, ...task }: TaskFacts = {}): ProjectTaskView {
  return ProjectTaskView.of({
    taskId: 't',
    projectId: 'p',
    title: '把导出改成后台任务',
    assigneeId: 'agent_aqi',
    assigneeType: 'agent',
    ...task,
    clock: ProjectTaskClock.of(clock),
    hold: ProjectTaskHold.of(hold),
  });
}

export const sampleAgent: ProjectPerson = {
  id: 'agent_aqi',
  name: '阿启',
  isAgent: true,
  avatarUrl: undefined,
};

const names = new Map([
  ['agent_aqi', '阿启'],
  ['agent_che', '小车'],
  ['usr_lin', '林见'],
]);

/**
 * An id that is not listed, such as "usr_me", comes back as its own name.
 */
export const sampleNameOf = (id: string) => names.get(id) ?? id;
