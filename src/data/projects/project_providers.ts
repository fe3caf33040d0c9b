import { type Provider, provider } from '../../core/providers';
import * as DataProviders from '../data_providers';
import { keptEdits } from '../kept_edits';
import * as PlatformProviders from '../platform_providers';
import { ProjectRepository } from './project_repository';

/** Not among `DataProviders`: the first screen does without it. */
export const projectRepository: Provider<ProjectRepository> = provider(
  'projectRepository',
  (ref) => {
    const projects = new ProjectRepository({
      client: ref.get(DataProviders.restClient),
      news: ref.get(DataProviders.projectNews),
      kept: ref.get(keptEdits),
      reads: ref.get(DataProviders.steadyReads),
      storage: ref.get(PlatformProviders.storage),
      memberId: DataProviders.memberId(ref),
    });
    ref.onDispose(() => projects.dispose());
    return projects;
  },
);
