import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';

/** What the member types about a project. */
export class ProjectTexts {
  name: string;
  background = '';

  constructor(name = '') {
    this.name = name;
  }

  clear(): void {
    this.name = this.background = '';
  }
}

/** Of a new project: they wait there until it is created, however the form was closed. */
export const newProjectTexts: Provider<{ current: ProjectTexts }> = provider(
  'newProjectTexts',
  (ref) => {
    const texts = { current: new ProjectTexts() };
    ref.get(DataProviders.projectNews).logouts.listen(() => {
      texts.current = new ProjectTexts();
    });
    return texts;
  },
);
