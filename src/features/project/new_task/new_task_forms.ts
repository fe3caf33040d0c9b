import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { projectRepository } from '../../../data/projects/project_providers';
import { createdTask } from '../board/created_task';
import { NewTaskForm } from './new_task_form';

/**
 * The form for a new task in each project. What the member has entered waits there until the task is created, however
 * the sheet was closed.
 */
export interface NewTaskForms {
  of(projectId: string): NewTaskForm;
}

export const newTaskForms: Provider<NewTaskForms> = provider('newTaskForms', (ref) => {
  const forms = new Map<string, NewTaskForm>();
  ref.get(DataProviders.projectNews).logouts.listen(() => forms.clear());
  const begin = (projectId: string) => {
    const form = new NewTaskForm({
      projectId,
      repository: ref.get(projectRepository),
      onCreated: (task) => {
        // Somebody else may have signed in since.
        if (forms.get(projectId) !== form) return;
        forms.delete(projectId);
        ref.get(createdTask).value = task;
      },
    });
    forms.set(projectId, form);
    return form;
  };
  return { of: (projectId) => forms.get(projectId) ?? begin(projectId) };
});
