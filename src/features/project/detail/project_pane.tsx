/*
 * Shows the project selected beside the list, or nothing while none is selected, and gives each
 * selection its own stack of pages.
 */
import { useEffect, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { RootStackContext, usePaneStack, useRootStack } from '../../../motion/pages/page_context';
import { PageStackView } from '../../../motion/pages/page_stack_view';
import { projectBeside } from '../project_beside';
import type { ProjectToOpen } from '../project_opener';
import { ProjectDetailPage } from './project_detail_page';
import styles from './project_detail_page.module.css';

/** On a tablet, the selected project beside the list, with a stack of its own for what it opens. */
export function ProjectPane() {
  const beside = useProvider(projectBeside);
  const selected = useValue(beside.selected);
  // Only a cleanup: it runs when the pane goes away.
  useEffect(() => () => beside.leavePlace(), [beside]);
  if (!selected) return null;
  // `serial` is no prop of the page but its key: a new one mounts everything afresh, with a new
  // controller and an empty history.
  const { serial, ...project } = selected;
  return (
    <ArriveFade key={serial} className={styles.page}>
      <Project {...project} />
    </ArriveFade>
  );
}

function Project(project: ProjectToOpen) {
  const root = useRootStack();
  // The initialiser runs once per mounting, so later renderings keep the same share, which the
  // page below receives as its root stack.
  const [overlays] = useState(() => root.share());
  return (
    <RootStackContext value={overlays}>
      <PageStackView stack={usePaneStack()} root={<ProjectDetailPage {...project} />} />
    </RootStackContext>
  );
}
