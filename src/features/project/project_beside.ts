import { Emitter, ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';

/** What leads to a project, or to a task or a mission in it. */
export interface ProjectPlace {
  readonly projectId: string;
  readonly taskId?: string;
  readonly missionId?: string;
}

/** Another `serial` stands for a fresh page. */
export interface ProjectBesideList extends ProjectPlace {
  readonly serial: number;
  /** As the list has it. */
  readonly name?: string;
}

interface ListedProject {
  readonly projectId: string;
  readonly name: string;
}

/** On a tablet, the project that stands beside the list of them. */
export class ProjectBeside {
  readonly selected = new ValueNotifier<ProjectBesideList | undefined>(undefined);
  /** Something outside the projects tab has opened a project there. */
  readonly called = new Emitter();
  /** The list does not have the project any more that stands there: another one takes its place now. */
  readonly unlisted = new Emitter();
  #serial = 0;

  /** The one that stands there already stays, and with it whatever is open in it. */
  select({ projectId, name }: ListedProject): void {
    if (this.selected.value?.projectId !== projectId) this.#show({ projectId, name });
  }

  /** Opens the project anew, with the task or the mission over it. */
  call(place: ProjectPlace): void {
    this.#show(place);
    this.called.emit();
  }

  /** The pane has gone, and with it the task or the mission over the project: it comes back without. */
  leavePlace(): void {
    const { value } = this.selected;
    if (!value) return;
    const { projectId, name, serial } = value;
    this.selected.value = { projectId, name, serial };
  }

  /** The list shows other projects: one of them always stands beside it, or one that it has yet to load. */
  keepAmong(projects: readonly ListedProject[], { hasMore }: { hasMore: boolean }): void {
    const [first] = projects;
    const { value: shown } = this.selected;
    if (shown && (hasMore || projects.some(({ projectId }) => projectId === shown.projectId)))
      return;
    if (shown) this.unlisted.emit();
    if (first) this.select(first);
    else this.selected.value = undefined;
  }

  #show(project: Omit<ProjectBesideList, 'serial'>): void {
    this.#serial += 1;
    this.selected.value = { ...project, serial: this.#serial };
  }
}

export const projectBeside: Provider<ProjectBeside> = provider(
  'projectBeside',
  () => new ProjectBeside(),
);
