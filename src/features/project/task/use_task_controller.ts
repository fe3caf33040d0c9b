import { useLayoutEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { projectRepository } from '../../../data/projects/project_providers';
import { projectPeople } from '../people/project_people';
import { ProjectTaskDetailController } from './project_task_detail_controller';

/** The state of a task's page, for as long as that is open. */
export function useTaskController(projectId: string, taskId: string): ProjectTaskDetailController {
  const repository = useProvider(projectRepository);
  const people = useProvider(projectPeople);
  const contacts = useProvider(DataProviders.contactsRepository);
  const members = useProvider(DataProviders.channelMemberDirectory);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const controller = useOwned(
    () =>
      new ProjectTaskDetailController({
        projectId,
        taskId,
        memberId,
        repository,
        people,
        peopleSources: [contacts.changes, members.changes],
      }),
  );
  // Before the first frame: what is known of the task shows at once.
  useLayoutEffect(() => {
    contacts.ensureLoaded().catch(() => {});
    return controller.start();
  }, [controller, contacts]);
  return controller;
}
