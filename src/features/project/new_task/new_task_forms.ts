import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { FormDrafts } from '../../../data/form_drafts';
import { keptEdits } from '../../../data/kept_edits';
import { projectRepository } from '../../../data/projects/project_providers';
import { createdTask } from '../board/created_task';
import { type NewTaskEntries, NewTaskForm } from './new_task_form';

/**
 * The form for a new task in each project. What the member has entered waits there until the task is created, however
 * the sheet was closed, also for the next page.
 */
export interface NewTaskForms {
  of(projectId: string): Promise<NewTaskForm>;
}

export const newTaskForms: Provider<NewTaskForms> = provider('newTaskForms', (ref) => {
  const entered = new FormDrafts<NewTaskEntries>(ref.get(keptEdits), 'newTask');
  const forms = new Map<string, NewTaskForm>();
  ref.get(DataProviders.projectNews).logouts.listen(() => {
    forms.clear();
    entered.clear();
  });
  return {
    async of(projectId) {
      const entries = await entered.of(projectId);
      const known = forms.get(projectId);
      if (known) return known;
      const form = new NewTaskForm({
        projectId,
        entries,
        repository: ref.get(projectRepository),
        onCreated: (task) => {
          // Somebody else may have signed in since.
          if (forms.get(projectId) !== form) return;
          forms.delete(projectId);
          entered.forget(projectId);
          ref.get(createdTask).value = task;
        },
      });
      forms.set(projectId, form);
      return form;
    },
  };
});
