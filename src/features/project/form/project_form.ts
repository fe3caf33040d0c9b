import { apiMessage } from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import type { FormDraft } from '../../../data/form_drafts';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { OrgSummaryLite } from '../../../protocol/organisation';
import type { ProjectView } from '../../../protocol/project';
import type { ProjectTexts } from './project_texts';

interface ProjectFormSetup {
  /** The one to rename; a new one without it. */
  readonly project?: ProjectView;
  /** What the member has typed so far; they go once the server has them. */
  readonly texts: FormDraft<ProjectTexts>;
  readonly repository: Pick<ProjectRepository, 'createProject' | 'updateProject'>;
  readonly loadOrgs: () => Promise<readonly OrgSummaryLite[]>;
  /** Closes the form, with the project if the server has changed or made one. */
  readonly close: (project?: ProjectView) => void;
}

const longestName = 128;

/** What the member enters about a project, and how it reaches the server. */
export class ProjectForm {
  readonly nameError = new ValueNotifier<string | undefined>(undefined);
  readonly serverError = new ValueNotifier<string | undefined>(undefined);
  readonly busy = new ValueNotifier(false);
  /** Those that a new project can belong to, once they are known. */
  readonly orgs = new ValueNotifier<readonly OrgSummaryLite[] | undefined>(undefined);
  /** The one that it will belong to: the first, unless the member picks another or none. */
  readonly orgId: ValueNotifier<string | undefined>;
  readonly #setup: ProjectFormSetup;
  #orgsLoad: Promise<void> | undefined;
  #disposed = false;

  constructor(setup: ProjectFormSetup) {
    this.#setup = setup;
    this.orgId = new ValueNotifier(setup.texts.value.orgId ?? undefined);
  }

  /** Without an answer, the project can only be the member's own. */
  loadOrgs(): Promise<void> {
    this.#orgsLoad ??= this.#setup
      .loadOrgs()
      .catch(() => [])
      .then((all) => {
        const orgs = all.filter(({ status }) => status !== 'dissolved');
        this.orgs.value = orgs;
        if (this.#setup.texts.value.orgId === undefined) this.orgId.value = orgs[0]?.id;
      });
    return this.#orgsLoad;
  }

  get texts(): Pick<ProjectTexts, 'name' | 'background'> {
    return { name: '', background: '', ...this.#setup.texts.value };
  }

  enterName(name: string): void {
    this.#enter({ name });
    if (name.trim() !== '') this.nameError.value = undefined;
  }

  enterBackground(background: string): void {
    this.#enter({ background });
  }

  pickOrg(orgId: string | undefined): void {
    this.orgId.value = orgId;
    this.#enter({ orgId: orgId ?? null });
  }

  async submit(): Promise<void> {
    if (this.busy.value) return;
    const { project, close } = this.#setup;
    const name = this.texts.name.trim();
    if (name === '') {
      this.nameError.value = '请填写项目名称';
      return;
    }
    if (name === project?.name) {
      close();
      return;
    }
    this.serverError.value = undefined;
    this.busy.value = true;
    try {
      const saved = await this.#save(name);
      this.forget();
      if (!this.#disposed) {
        this.busy.value = false;
        close(saved);
      }
    } catch (error) {
      this.busy.value = false;
      if (isInvalid(error) && name.length > longestName) {
        this.nameError.value = `项目名称不超过 ${longestName} 字`;
      } else {
        this.serverError.value = failText(error, { isNew: !project });
      }
    }
  }

  /** What was entered does not come back. */
  forget(): void {
    this.#setup.texts.value = {};
  }

  dispose(): void {
    this.#disposed = true;
  }

  #enter(changes: Partial<ProjectTexts>): void {
    const { texts } = this.#setup;
    texts.value = { ...texts.value, ...changes };
    this.serverError.value = undefined;
  }

  async #save(name: string): Promise<ProjectView> {
    const { project, repository } = this.#setup;
    if (project) return repository.updateProject(project.projectId, { name });
    await this.loadOrgs();
    const background = this.texts.background.trim();
    return repository.createProject({ name, background, orgId: this.orgId.value });
  }
}

function isInvalid(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'PROJECT_INVALID';
}

function failText(error: unknown, { isNew }: { isNew: boolean }): string {
  if (isNew) {
    if (isInvalid(error)) return '没能创建项目：归属企业已变化，请重新选择后重试';
    return apiMessage(error) ?? '没能创建项目，请检查网络后重试';
  }
  const isForbidden =
    error instanceof KelvoApiError && error.status === 403 && error.code === 'PROJECT_FORBIDDEN';
  if (isForbidden) return '你已不能管理这个项目，修改没有保存。可以请项目创建人或企业管理员来改';
  return apiMessage(error) ?? '没能保存修改，请检查网络后重试';
}
