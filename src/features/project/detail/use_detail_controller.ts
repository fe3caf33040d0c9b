import { useLayoutEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { projectRepository } from '../../../data/projects/project_providers';
import { ProjectDetailController } from './project_detail_controller';
import type { ProjectTab } from './project_tab';

/** The state of a project's page, for as long as that is open. */
export function useDetailController(
  projectId: string,
  { initialTab, timed }: { initialTab?: ProjectTab; timed: boolean },
): ProjectDetailController {
  const repository = useProvider(projectRepository);
  const timing = useProvider(DataProviders.pageTiming);
  const controller = useOwned(
    () =>
      new ProjectDetailController({
        projectId,
        repository,
        initialTab,
        timing: timed ? timing : undefined,
      }),
  );
  useLayoutEffect(() => controller.start(), [controller]);
  return controller;
}
