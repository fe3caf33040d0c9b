import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import type { ProjectTaskView } from '../../../protocol/project_task';

/**
 * The task that the member has just created: the form for new tasks puts it here. The first board that shows it brings it
 * into sight and empties this again.
 */
export const createdTask: Provider<ValueNotifier<ProjectTaskView | undefined>> = provider(
  'createdTask',
  () => new ValueNotifier<ProjectTaskView | undefined>(undefined),
);
