import { GroupedViewOnDemand } from '../../widgets/on_demand';

/** The page for the skills of the member's agents, for `OnDemand`. */
export const skillsPage = new GroupedViewOnDemand<object>(async () => {
  const { SkillsPage } = await import('./skills_page');
  return SkillsPage;
});
