import { createElement } from 'react';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import type { PageStack } from '../../../../motion/pages/page_stack';
import type { PicturesToOpen } from './project_artifact_viewer';

/** Shows the pictures over the whole screen. Fails when the code for it cannot be loaded. */
export async function openArtifactViewer(
  stack: PageStack,
  pictures: PicturesToOpen,
): Promise<void> {
  const { ProjectArtifactViewer } = await import('./project_artifact_viewer');
  stack.open(
    MotionRoutes.overlayFade((page) => createElement(ProjectArtifactViewer, { page, ...pictures })),
  );
}
