import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { type FormDraft, FormDrafts } from '../../../data/form_drafts';
import { type KeptEdits, keptEdits } from '../../../data/kept_edits';
import type { ProjectView } from '../../../protocol/project';

/** What the member enters about a project. */
export interface ProjectTexts {
  readonly name: string;
  readonly background: string;
  /** The organisation that the member picked; null for none. */
  readonly orgId: string | null;
}

/** Of new projects: they wait there until those are created, however the form was closed. */
export const newProjectTexts: Provider<FormDrafts<ProjectTexts>> = provider(
  'newProjectTexts',
  (ref) => {
    const texts = new FormDrafts<ProjectTexts>(ref.get(keptEdits), 'newProject');
    ref.get(DataProviders.projectNews).logouts.listen(() => texts.clear());
    return texts;
  },
);

/** Of an old project, which is renamed: what the member typed last time, unless it has got another name since. */
export async function nameOf(
  { projectId, name }: ProjectView,
  kept: Pick<KeptEdits, 'resume' | 'keep'>,
): Promise<FormDraft<ProjectTexts>> {
  const id = `project.${projectId}.name`;
  const { text } = await kept.resume(id, name);
  const texts = new ValueNotifier<Partial<ProjectTexts>>({ name: text });
  texts.listen((entered) => kept.keep(id, entered.name ?? name, name));
  return texts;
}
