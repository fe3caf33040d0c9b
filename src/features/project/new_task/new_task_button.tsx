/*
 * Loads the sheet's code, the open tasks and the project's form side by side on a tap, and opens
 * the sheet when all three are there. `busy` spans that whole wait and keeps further taps from
 * starting another.
 */
import { useState } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import { projectRepository } from '../../../data/projects/project_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { useRootStack } from '../../../motion/pages/page_context';
import { useTapPlace } from '../../../motion/use_tap_place';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useReports } from '../../../widgets/overlays/use_reports';
import { newTaskForms } from './new_task_forms';

/** Opens the sheet for a new task, once what it offers to choose from is there. */
export function NewTaskButton({ projectId }: { projectId: string }) {
  const repository = useProvider(projectRepository);
  const forms = useProvider(newTaskForms);
  const stack = useRootStack();
  const reports = useReports();
  const noteTap = useTapPlace();
  const [busy, setBusy] = useState(false);
  // Only the icon goes by this; the guard against a second tap reads `busy` itself.
  const spins = useBusyGrace(busy);
  const open = async () => {
    setBusy(true);
    // Taken before the wait, since the check below compares with the moment of the tap.
    const isInSight = noteTap();
    try {
      const [{ newTaskRoute }, openTasks, form] = await Promise.all([
        import('./new_task_sheet'),
        repository.pageOpenTasks(projectId),
        forms.of(projectId),
      ]);
      // Otherwise nothing opens and the form is not begun; `finally` still frees the button.
      if (!isInSight()) return;
      form.begin(openTasks);
      stack.open(newTaskRoute({ projectId, form }));
    } catch (error) {
      // One failure among the three is enough to get here.
      reports.failed(apiMessage(error) ?? '没能载入项目，请检查网络后重试');
    } finally {
      setBusy(false);
    }
  };
  return (
    <KelvoGlassButton
      label="新建任务…"
      icon={spins ? <KelvoSpinLoader size={20} /> : <KelvoLineIcon kind="plus" size={22} />}
      data-testid="project-nav-new-task"
      onClick={() => void (busy || open())}
    />
  );
}
