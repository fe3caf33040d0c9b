import { useEffect, useRef, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { FormDraft } from '../../../data/form_drafts';
import { isOther } from '../../../data/kept_edits';
import { projectRepository } from '../../../data/projects/project_providers';
import { usePage } from '../../../motion/pages/page_context';
import type { ProjectView } from '../../../protocol/project';
import { FormSheet } from '../../../widgets/forms/form_sheet';
import { ProjectForm } from './project_form';
import { ProjectFormFields } from './project_form_fields';
import { ProjectOrgPick } from './project_org_pick';
import type { ProjectTexts } from './project_texts';

interface ProjectFormSheetProps {
  readonly texts: FormDraft<ProjectTexts>;
  /** The one to rename. */
  readonly project?: ProjectView;
}

/** Creates a project or renames one; closes with what the server made of it. */
export function ProjectFormSheet({ texts, project }: ProjectFormSheetProps) {
  const form = useForm({ texts, project });
  const busy = useValue(form.busy);
  const isRenamed = useRead(
    texts,
    ({ value: { name } }) => !!project && name !== undefined && isOther(name, project.name),
  );
  const [picksOrg, setPicksOrg] = useState(false);
  const name = useRef<HTMLInputElement>(null);
  const submit = async () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    await form.submit();
    if (form.nameError.value) name.current?.focus({ preventScroll: true });
  };

  return (
    <FormSheet
      title={project ? '编辑项目' : '新建项目'}
      submitLabel={project ? '保存' : '创建'}
      busy={busy}
      atStake={isRenamed}
      firstField={name}
      choice={!project && <ProjectOrgPick form={form} onPicked={() => setPicksOrg(false)} />}
      choiceTitle={picksOrg ? '归属企业' : undefined}
      testIds={{
        sheet: 'project-form-chrome',
        heading: 'pf-title',
        close: 'pf-close',
        back: 'pf-back',
        submit: 'pf-submit',
        fields: 'pf-scroll',
      }}
      onSubmit={() => void submit()}
      onGiveUp={() => form.forget()}
      onLeaveChoice={() => setPicksOrg(false)}
    >
      <ProjectFormFields
        form={form}
        project={project}
        nameField={name}
        onPickOrg={() => setPicksOrg(true)}
        onSubmit={() => void submit()}
      />
    </FormSheet>
  );
}

function useForm({ texts, project }: ProjectFormSheetProps): ProjectForm {
  const page = usePage<ProjectView>();
  const repository = useProvider(projectRepository);
  const client = useProvider(DataProviders.restClient);
  const form = useOwned(
    () =>
      new ProjectForm({
        project,
        texts,
        repository,
        loadOrgs: () => client.listMyOrgs(),
        close: (saved) => page?.pop(saved),
      }),
  );
  useEffect(() => {
    if (!project) void form.loadOrgs();
  }, [form, project]);
  return form;
}
