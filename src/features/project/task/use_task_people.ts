import { useValue } from '../../../core/use_value';
import type { ProjectPerson } from '../people/project_people';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** The people that a task names; the view renders again when one that it has shown gets another name or picture. */
export interface TaskPeople {
  readonly personOf: (memberId: string) => ProjectPerson;
  /** The fallback, else the id, when no name is known. */
  readonly nameOf: (memberId: string, fallback?: string) => string;
  readonly knownNameOf: (memberId: string | undefined) => string | undefined;
}

export function useTaskPeople({ personOf }: ProjectTaskDetailController): TaskPeople {
  return peopleOf(useValue(personOf));
}

export function peopleOf(personOf: (memberId: string) => ProjectPerson): TaskPeople {
  const knownNameOf = (id: string | undefined) => {
    const name = id && personOf(id).name;
    return name && name !== id ? name : undefined;
  };
  return {
    personOf,
    knownNameOf,
    nameOf: (id, fallback) => knownNameOf(id) ?? (fallback || id),
  };
}
