import { useValue } from '../../../../core/use_value';
import type { ProjectPerson } from '../../people/project_people';
import { peopleOf } from '../../task/use_task_people';
import type { MissionDetailController } from './mission_detail_controller';

/** The people that a mission names; the view renders again when one that it has shown gets another name or picture. */
export interface MissionNames {
  /** As what the mission says they are; without a known name, just that. */
  readonly personOf: (memberId: string, isAgent: boolean) => ProjectPerson;
  readonly knownNameOf: (memberId: string | undefined) => string | undefined;
}

export function useMissionNames({ personOf }: MissionDetailController): MissionNames {
  return missionNamesOf(useValue(personOf));
}

export function missionNamesOf(personOf: (memberId: string) => ProjectPerson): MissionNames {
  const { knownNameOf } = peopleOf(personOf);
  return {
    knownNameOf,
    personOf: (id, isAgent) => ({
      ...personOf(id),
      name: knownNameOf(id) ?? (id && (isAgent ? '数字同事' : '成员')),
      isAgent,
    }),
  };
}
