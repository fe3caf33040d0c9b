import { createElement } from 'react';
import { useProvider } from '../../../core/use_provider';
import type { FormDraft } from '../../../data/form_drafts';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import type { PageStack } from '../../../motion/pages/page_stack';
import { useTapPlace } from '../../../motion/use_tap_place';
import type { ProjectView } from '../../../protocol/project';
import { ProjectFormSheet } from './project_form_sheet';
import { newProjectTexts, type ProjectTexts } from './project_texts';

/** Creates a project, with what was entered last time; undefined when the member leaves it at that. */
export function useNewProject(): () => Promise<ProjectView | undefined> {
  const stack = useRootStack();
  const texts = useProvider(newProjectTexts);
  const noteTap = useTapPlace();
  return async () => {
    const isInSight = noteTap();
    const entered = await texts.of('');
    return isInSight() ? openProjectForm(stack, entered) : undefined;
  };
}

/** Creates a project, or renames the given one. */
export function openProjectForm(
  stack: PageStack,
  texts: FormDraft<ProjectTexts>,
  project?: ProjectView,
): Promise<ProjectView | undefined> {
  return stack.push<ProjectView>(
    MotionRoutes.sheet<ProjectView>(() => createElement(ProjectFormSheet, { texts, project }), {
      barrierLabel: project ? '编辑项目' : '新建项目',
      barrierColor: 'var(--scrim)',
    }),
  );
}
