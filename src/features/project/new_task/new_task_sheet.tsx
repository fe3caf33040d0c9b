/*
 * Opens the new task form as a sheet and closes it with the created task as its result. The form
 * is handed in and holds the entries and the submission, while the sheet adds focus, the toast and
 * a second view for choosing the assignee. That choice is written to `form.assignee`, from which
 * the fields and the list's current mark are both drawn.
 */
import { useRef, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import type { MotionRoute } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { usePage } from '../../../motion/pages/page_context';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { FormSheet } from '../../../widgets/forms/form_sheet';
import { useToast } from '../../../widgets/overlays/overlay_context';
import { projectPeople } from '../people/project_people';
import { AssigneeList, type ProjectAssigneeChoice } from './assignee_list';
import { NewTaskFields } from './new_task_fields';
import type { NewTaskForm } from './new_task_form';
import styles from './new_task_sheet.module.css';

interface NewTaskProps {
  readonly projectId: string;
  /**
   * Made by the caller, so what it holds isn't lost when the sheet is closed.
   */
  readonly form: NewTaskForm;
}

/** Closes with the new task. */
export function newTaskRoute(props: NewTaskProps): MotionRoute<ProjectTaskView> {
  return MotionRoutes.sheet(() => <ProjectTaskCreateSheet {...props} />, {
    barrierLabel: '新建任务',
    barrierColor: 'var(--scrim)',
  });
}

function ProjectTaskCreateSheet({ projectId, form }: NewTaskProps) {
  const page = usePage<ProjectTaskView>();
  const toast = useToast();
  const isShown = useIsShown();
  const people = useProvider(projectPeople);
  const busy = useValue(form.busy);
  const assignee = useValue(form.assignee);
  const title = useRef<HTMLInputElement>(null);
  const submit = async () => {
    const task = await form.submit();
    // A server refusal leaves `titleError` undefined, so the focus moves only for a bad title.
    if (form.titleError.value !== undefined) title.current?.focus();
    // The sheet may have been closed during the request. The form's own `onCreated` has run by
    // then, so only the toast and the pop are skipped.
    if (!task || !isShown()) return;
    toast.show('check', '已创建任务');
    page?.pop(task);
  };

  // `round` counts the openings and is the list's key, so each opening mounts a fresh list. The
  // first tap gives round 1, leaving keeps 1 with `isOpen` false, and the next tap gives 2. At 0
  // no list is rendered; after leaving, it stays rendered until the next round replaces it.
  const [choosing, setChoosing] = useState({ isOpen: false, round: 0 });
  const leaveChoice = () => setChoosing(({ round }) => ({ isOpen: false, round }));
  const pickAssignee = (choice?: ProjectAssigneeChoice) => {
    const { member } = choice ?? {};
    // No choice at all leaves the assignee as it was, while a choice without a member clears it.
    if (choice) form.assignee.value = member && people.person(member.memberId, member);
    leaveChoice();
  };
  return (
    <FormSheet
      tall
      title="新建任务"
      submitLabel="创建"
      busy={busy}
      firstField={title}
      choiceTitle={choosing.isOpen ? '负责人' : undefined}
      choice={
        choosing.round > 0 && (
          <AssigneeList
            key={choosing.round}
            offersNobody
            projectId={projectId}
            currentId={assignee?.id}
            onPick={pickAssignee}
          />
        )
      }
      testIds={{
        close: 'task-create-close',
        back: 'task-create-back',
        submit: 'task-create-submit',
        fields: 'task-create-body',
      }}
      onSubmit={() => void submit()}
      onLeaveChoice={leaveChoice}
    >
      <div className={styles.fields}>
        <NewTaskFields
          form={form}
          titleField={title}
          onPickAssignee={() => setChoosing(({ round }) => ({ isOpen: true, round: round + 1 }))}
          onSubmit={() => void submit()}
        />
      </div>
    </FormSheet>
  );
}
