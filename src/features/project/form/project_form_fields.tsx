import type { ReactNode, RefObject } from 'react';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import type { ProjectView } from '../../../protocol/project';
import { DateTime } from '../../../widgets/date_time';
import { FormServerTrouble, FormTrouble } from '../../../widgets/forms/form_trouble';
import { enterGoesOn } from '../../../widgets/keyboard/form_keyboard';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { ProjectTile } from '../marks/project_tile';
import { useOwnerName } from '../use_owner_name';
import type { ProjectForm } from './project_form';
import styles from './project_form_fields.module.css';

export const noOrg = '不归属（个人项目）';

/** A new project has them all; of an old one, only the name is changed here. */
export function ProjectFormFields({
  form,
  project,
  nameField,
  onPickOrg,
  onSubmit,
}: {
  form: ProjectForm;
  project: ProjectView | undefined;
  nameField: RefObject<HTMLInputElement | null>;
  onPickOrg: () => void;
  onSubmit: () => void;
}) {
  const nameError = useValue(form.nameError);
  return (
    <form
      className={styles.fields}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
      onKeyDown={enterGoesOn}
    >
      {project && <ProjectLine project={project} />}
      <Section head="项目名称" error={nameError}>
        <input
          ref={nameField}
          className={styles.input}
          defaultValue={form.texts.name}
          placeholder="如：Q3 增长复盘专项"
          aria-label="项目名称"
          aria-invalid={nameError !== undefined}
          enterKeyHint={project ? 'done' : 'next'}
          autoComplete="off"
          data-testid="pf-name"
          onChange={({ target }) => form.enterName(target.value)}
        />
      </Section>
      {!project && (
        <>
          <Section help="建好后不能再改。选「不归属」即个人项目。">
            <Org form={form} onPick={onPickOrg} />
          </Section>
          <Section
            head="背景描述"
            help="建议填写。背景会作为共同上下文注入给项目内全部数字同事——他们在群聊与私聊中都会带着这份背景干活。支持 Markdown，建好后在「背景」里还能改。"
          >
            <textarea
              className={`${styles.input} ${styles.background}`}
              defaultValue={form.texts.background}
              placeholder="写清目标、范围、口径与边界。示例：完成 Q3 增长复盘并沉淀可复用的分析口径……"
              aria-label="背景描述"
              data-testid="pf-bg"
              onChange={({ target }) => form.enterBackground(target.value)}
            />
          </Section>
        </>
      )}
      <FormServerTrouble text={useValue(form.serverError)} data-testid="pf-server-err" />
    </form>
  );
}

function ProjectLine({ project }: { project: ProjectView }) {
  const { projectId, name, orgId, createdAt } = project;
  return (
    <div className={styles.project}>
      <ProjectTile projectId={projectId} name={name} size="medium" />
      <span>
        {useOwnerName(orgId)} · 创建于 <DateTime at={createdAt} />
      </span>
    </div>
  );
}

function Org({ form, onPick }: { form: ProjectForm; onPick: () => void }) {
  const orgs = useValue(form.orgs);
  const orgId = useValue(form.orgId);
  const name = orgId === undefined ? noOrg : orgs?.find(({ id }) => id === orgId)?.name;
  return (
    <KelvoGroupRow
      chevron
      title="归属企业"
      value={orgs ? name : ''}
      aria-label={`归属企业：${name ?? ''}`}
      data-testid="pf-org"
      onClick={orgs && onPick}
    />
  );
}

function Section({
  head,
  help,
  error,
  children,
}: {
  head?: string;
  help?: string;
  error?: string;
  children: ReactNode;
}) {
  return (
    <section className={styles.section}>
      {head && <div className={styles.head}>{head}</div>}
      <div className={styles.card} data-error={error !== undefined || undefined}>
        {children}
      </div>
      {error && (
        <ArriveFade key={error}>
          <FormTrouble text={error} data-testid="pf-name-err" />
        </ArriveFade>
      )}
      {help && <div className={styles.help}>{help}</div>}
    </section>
  );
}
