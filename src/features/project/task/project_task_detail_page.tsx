import { useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { SkeletonSwap } from '../../../motion/skeleton';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { useOwnWorkClock, WorkClockContext } from '../clock/use_work_clock';
import type { ProjectTaskToOpen } from '../project_opener';
import { ProjectTaskFoot } from './act/task_foot';
import { useTaskActions } from './act/use_task_actions';
import styles from './project_task_detail_page.module.css';
import { TaskContentEditor } from './task_content_place';
import { TaskSections } from './task_sections';
import { TaskSkeleton } from './task_skeleton';
import { useContentEdit } from './use_content_edit';
import { goneText, useLeaveWhenGone } from './use_leave_when_gone';
import { useTaskController } from './use_task_controller';

/** One task with everything that belongs to it. */
export function ProjectTaskDetailPage({ projectId, taskId, fromChat = false }: ProjectTaskToOpen) {
  const controller = useTaskController(projectId, taskId);
  const actions = useTaskActions(controller);
  const page = useRef<HTMLDivElement>(null);
  const backButton = () =>
    page.current?.querySelector('[data-testid="contacts-nav-back"]') ?? page.current;
  const editing = useContentEdit(controller, actions, backButton);
  // What the member is writing can at least be copied.
  useLeaveWhenGone(controller, { fromChat: fromChat && !editing.edit && !editing.begin });
  const snapshot = useValue(controller.snapshot);
  const failed = useValue(controller.failed);
  const task = snapshot?.task;
  const { left, right } = useOverlayFrame();
  const isMissing = snapshot ? !task : failed;
  return (
    <WorkClockContext value={useOwnWorkClock()}>
      <div ref={page} className={styles.page}>
        <div className={styles.body}>
          <ContactsNavScaffold title="任务详情" titleAlways grouped banner={<PageBanner />}>
            {isMissing ? (
              <>
                <ContactsStateZone
                  failed={!snapshot}
                  icon={<KelvoLineIcon kind="alert" size={24} />}
                  title={snapshot ? goneText : '没能载入任务'}
                  top={88}
                  onRetry={snapshot ? undefined : () => controller.refresh()}
                />
                <TaskContentEditor controller={controller} editing={editing} />
              </>
            ) : (
              <SkeletonSwap loading={!task} skeleton={<TaskSkeleton />}>
                {task && (
                  <TaskSections
                    controller={controller}
                    task={task}
                    actions={actions}
                    editing={editing}
                  />
                )}
              </SkeletonSwap>
            )}
          </ContactsNavScaffold>
        </div>
        {task && (
          <div
            hidden={editing.edit !== undefined}
            style={{ paddingLeft: left, paddingRight: right }}
          >
            <ProjectTaskFoot controller={controller} />
          </div>
        )}
      </div>
    </WorkClockContext>
  );
}
