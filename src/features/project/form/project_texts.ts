import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { FormDrafts } from '../../../data/form_drafts';
import { keptEdits } from '../../../data/kept_edits';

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
