import { type Provider, provider } from '../../core/providers';
import * as DataProviders from '../data_providers';
import { ProjectRepository } from './project_repository';

/** Not among `DataProviders`: the first screen does without it. */
export const projectRepository: Provider<ProjectRepository> = provider(
  'projectRepository',
  (ref) => {
    const projects = new ProjectRepository(
      ref.get(DataProviders.restClient),
      ref.get(DataProviders.projectNews),
      ref.get(DataProviders.steadyReads),
    );
    ref.onDispose(() => projects.dispose());
    return projects;
  },
);
