/*
 * Gathers once per list what its rows need beyond their own task: who the member is, and how to
 * turn ids into names and titles.
 */
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import type { ProjectTaskRowEnv } from '../cards/project_row_text';
import type { TaskNames } from './use_task_names';

/** What all rows of a list share. */
export function useRowEnv(
  { personOf, missionTitleOf, openTitleOf }: TaskNames,
  { waitFieldsSent }: ProjectTaskCounts,
): ProjectTaskRowEnv {
  // Without a member id, `myId` is an empty string and not undefined.
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  return {
    myId: memberId,
    liveTails: waitFieldsSent,
    // Rows get the name alone, not the whole person.
    nameOf: (id) => personOf(id).name,
    missionTitleOf,
    openTitleOf,
  };
}
