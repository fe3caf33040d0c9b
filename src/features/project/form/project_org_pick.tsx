/*
 * Lists the organisations that a new project can belong to, after a first row for none. The form
 * holds both the list and the choice, so a press writes to the form and the tick follows from
 * there.
 */
import { useValue } from '../../../core/use_value';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import type { ProjectForm } from './project_form';
import { noOrg } from './project_form_fields';
import styles from './project_org_pick.module.css';

/** Whose the new project will be. */
export function ProjectOrgPick({ form, onPicked }: { form: ProjectForm; onPicked: () => void }) {
  // While the form has no list yet, only the row for none is shown.
  const orgs = useValue(form.orgs) ?? [];
  const selected = useValue(form.orgId);
  return (
    <div className={styles.card}>
      {[{ id: undefined, name: noOrg }, ...orgs].map(({ id, name }) => (
        <Pressable
          key={id ?? ''}
          kind="chrome"
          delayed
          className={styles.row}
          aria-pressed={id === selected}
          data-testid={`org-pick-${id ?? ''}`}
          onClick={() => {
            // The form is told before `onPicked` runs.
            form.pickOrg(id);
            onPicked();
          }}
        >
          <span className={styles.name}>{name}</span>
          <span className={styles.check}>
            {id === selected && <KelvoLineIcon kind="check" size={20} />}
          </span>
        </Pressable>
      ))}
    </div>
  );
}
