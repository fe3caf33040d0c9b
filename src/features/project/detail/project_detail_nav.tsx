/*
 * Supplies the buttons in a project's bar: going back, editing the project, and adding a task.
 * Editing reads the project anew, works out its texts together with the kept edits, and then opens
 * the form on the root stack. A failure on that way is reported, in the error's own words if it
 * has any.
 */
import { useRef } from 'react';
import { apiMessage } from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { keptEdits } from '../../../data/kept_edits';
import { usePage, useRootStack } from '../../../motion/pages/page_context';
import { useTapPlace } from '../../../motion/use_tap_place';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useReports } from '../../../widgets/overlays/use_reports';
import { openProjectForm } from '../form/open_project_form';
import { nameOf } from '../form/project_texts';
import { NewTaskButton } from '../new_task/new_task_button';
import type { ProjectDetailController } from './project_detail_controller';
import styles from './project_detail_nav.module.css';

/**
 * Also the page's toast falls back to this when a failed refresh brings no message.
 */
export const refreshFailText = '项目没能刷新，当前显示的是上次载入的内容';

export function ProjectBackButton({ label }: { label: string }) {
  const page = usePage();
  return (
    <KelvoGlassButton
      label={label}
      icon={<KelvoLineIcon kind="back" size={22} />}
      data-testid="project-nav-back"
      onClick={() => page?.maybePop()}
    />
  );
}

/** What the member can do with the project as a whole. */
export function ProjectNavButtons({ controller }: { controller: ProjectDetailController }) {
  const { projectId, repository } = controller;
  const { govern } = useValue(controller.access);
  const root = useRootStack();
  const kept = useProvider(keptEdits);
  const reports = useReports();
  const noteTap = useTapPlace();
  // A ref changes at once, without waiting for a rendering, so a second quick tap already finds it
  // set.
  const isEditing = useRef(false);
  const edit = async () => {
    if (isEditing.current) return;
    isEditing.current = true;
    // Taken before the first await, while the tap is fresh, and asked only after both reads. If
    // the answer is no by then, the form stays closed.
    const isInSight = noteTap();
    try {
      const project = await repository.fetchCard(projectId);
      const texts = await nameOf(project, kept);
      if (isInSight()) await openProjectForm(root, texts, project);
    } catch (error) {
      reports.failed(apiMessage(error) ?? refreshFailText);
    }
    // Reached after a failure too, since the catch doesn't throw again; otherwise one failed read
    // would leave the button dead. After a success it waits until `openProjectForm` has resolved.
    isEditing.current = false;
  };
  return (
    <span className={styles.buttons}>
      {govern && (
        <KelvoGlassButton
          label="编辑项目…"
          icon={<KelvoLineIcon kind="edit" size={20} />}
          data-testid="project-nav-edit"
          onClick={() => void edit()}
        />
      )}
      <NewTaskButton projectId={projectId} />
    </span>
  );
}
