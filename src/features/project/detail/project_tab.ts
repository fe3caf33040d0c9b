/** The views of a project, in the order of their chips. */
export const projectTabs = [
  'tasks',
  'missions',
  'feed',
  'members',
  'channels',
  'background',
  'localEnv',
] as const;
export type ProjectTab = (typeof projectTabs)[number];
