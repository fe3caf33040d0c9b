import { createElement } from 'react';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import type { PageStack } from '../../../../motion/pages/page_stack';
import { codeForTap } from '../../../../widgets/code_for_tap';
import type { PicturesToOpen } from './project_artifact_viewer';

const load = codeForTap(() => import('./project_artifact_viewer'));

/** Shows the pictures over the whole screen. Fails when the code for it cannot be loaded. */
export async function openArtifactViewer(
  stack: PageStack,
  pictures: PicturesToOpen,
): Promise<void> {
  const code = await load(stack);
  if (!code) return;
  const { ProjectArtifactViewer } = code;
  stack.open(
    MotionRoutes.overlayFade((page) => createElement(ProjectArtifactViewer, { page, ...pictures })),
  );
}
