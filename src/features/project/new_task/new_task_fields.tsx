/*
 * Renders the body of the new task form, from the server's refusal at the top down to the tasks
 * that must be done first. The text inputs are uncontrolled: they start from the form's saved
 * title and content and hand every change back through `enterTitle` and `enterContent`. Errors and
 * the assignee are notifiers read with `useValue`, so a change to them renders again. Submitting
 * and choosing a person are left to the caller's callbacks.
 */
import type { RefObject } from 'react';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { KelvoTag } from '../../../widgets/controls/tag';
import { FormServerTrouble, FormTrouble } from '../../../widgets/forms/form_trouble';
import { isEnter } from '../../../widgets/keyboard/form_keyboard';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import type { ProjectPerson } from '../people/project_people';
import { noAssignee } from './assignee_row';
import { NewTaskChoices } from './new_task_choices';
import styles from './new_task_fields.module.css';
import type { NewTaskForm } from './new_task_form';
import { OpenTaskPicks } from './open_task_picks';

export function NewTaskFields({
  form,
  titleField,
  onPickAssignee,
  onSubmit,
}: {
  /**
   * `title` and `content` are plain fields here, read once as default values, so assigning them
   * later does not alter what the inputs show.
   */
  form: NewTaskForm;
  /**
   * Owned by the caller, which focuses the input when submitting leaves a title error.
   */
  titleField: RefObject<HTMLInputElement | null>;
  /**
   * Only asks for the choice; the person picked comes back through `form.assignee`.
   */
  onPickAssignee: () => void;
  onSubmit: () => void;
}) {
  return (
    <>
      <div className={styles.refusal}>
        <FormServerTrouble
          text={useValue(form.serverError)}
          data-testid="task-create-server-error"
        />
      </div>
      <Title form={form} field={titleField} onSubmit={onSubmit} />
      <Assignee person={useValue(form.assignee)} onPick={onPickAssignee} />
      <NewTaskChoices form={form} />
      <KelvoGroupSection title="任务内容">
        <textarea
          className={styles.content}
          defaultValue={form.content}
          placeholder="写清目标、边界与产出要求"
          aria-label="任务内容"
          data-testid="task-create-content"
          onChange={({ target }) => form.enterContent(target.value)}
        />
      </KelvoGroupSection>
      <OpenTaskPicks tasks={form.openTasks} />
    </>
  );
}

function Title({
  form,
  field,
  onSubmit,
}: {
  form: NewTaskForm;
  field: RefObject<HTMLInputElement | null>;
  onSubmit: () => void;
}) {
  // One value drives the message, the label's mark and `aria-invalid`. The label uses `||
  // undefined` because React would write a false data attribute as the text "false" instead of
  // leaving it out.
  const error = useValue(form.titleError);
  return (
    <KelvoGroupSection
      below={
        error && (
          <ArriveFade token={error}>
            <FormTrouble text={error} data-testid="task-create-title-error" />
          </ArriveFade>
        )
      }
    >
      <label className={styles.title}>
        <span data-error={error !== undefined || undefined}>标题</span>
        <input
          ref={field}
          defaultValue={form.title}
          placeholder="如：渠道 B 异动归因"
          aria-invalid={error !== undefined}
          autoComplete="off"
          enterKeyHint="done"
          data-testid="task-create-title"
          onChange={({ target }) => form.enterTitle(target.value)}
          onKeyDown={(event) => {
            // Pressing Enter again during creation sends nothing twice, since the form's `submit`
            // returns early while `busy` is true.
            if (isEnter(event)) onSubmit();
          }}
        />
      </label>
    </KelvoGroupSection>
  );
}

function Assignee({ person, onPick }: { person: ProjectPerson | undefined; onPick: () => void }) {
  // Without a person the row shows `noAssignee` and the section has no footer. The token is the
  // person's id, so it changes with the person and not with other details.
  return (
    <KelvoGroupSection
      footer={
        person && (
          <ArriveFade token={person.id}>
            <AssigneeHelp {...person} />
          </ArriveFade>
        )
      }
    >
      <KelvoGroupRow
        chevron
        chevronGap={4}
        title="负责人"
        valueWidthFactor={0.7}
        value={
          <span className={styles.person}>
            <span>{person?.name ?? noAssignee}</span>
            {person?.isAgent && <KelvoTag label="Agent" />}
          </span>
        }
        data-testid="task-create-assignee"
        onClick={onPick}
      />
    </KelvoGroupSection>
  );
}

function AssigneeHelp({ name, isAgent }: ProjectPerson) {
  // The explicit `{' '}` keeps the space after the name, as JSX drops whitespace that contains a
  // line break.
  return isAgent ? (
    <>
      指派给数字同事：<b className={styles.strong}>{name}</b>{' '}
      收到后自动开工；它在本项目内正忙时自动排队，前面的任务完成后接着干。
    </>
  ) : (
    <>
      指派给人：仅作记录，不排队不催办；由 <b className={styles.strong}>{name}</b>{' '}
      在任务详情里填交付总结后标记完成。
    </>
  );
}
