import { createElement } from 'react';
import * as MotionTokens from '../../../motion/motion_tokens';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import type { PageStack } from '../../../motion/pages/page_stack';
import { codeForTap } from '../../../widgets/code_for_tap';
import type { ChatPicture } from '../../../widgets/viewer/chat_picture';

export interface PictureToOpen {
  readonly picture: ChatPicture;
  /** Where it is shown already: it comes from there, and goes back there. */
  readonly frame?: HTMLElement;
}

const load = () => import('./chat_image_viewer');
const loadForTap = codeForTap(load);

/** For the moment when a finger comes down on a picture. */
export function preloadImageViewer(): void {
  load().catch(() => {});
}

/** Shows a picture over the whole screen. Fails when the code for it cannot be loaded. */
export async function openImageViewer(stack: PageStack, opened: PictureToOpen): Promise<void> {
  const code = await loadForTap(stack);
  if (!code) return;
  const { ChatImageViewer } = code;
  const route = MotionRoutes.overlayFade((page) =>
    createElement(ChatImageViewer, { page, ...opened }),
  );
  const { page: duration, glide: curve } = MotionTokens;
  // The picture moves while the rest fades, so the view paints both itself.
  await stack.push({ ...route, motion: { enter: duration, exit: duration, curve } });
}
