import type { Size } from '../../../widgets/viewer/chat_viewer_transform';

const least = 72;

/**
 * How large a picture stands in a conversation that has room for it. It keeps its proportions unless they are
 * extreme: such a picture fills its frame and is cut.
 */
export function displaySize({ w = 0, h = 0 }: { w?: number; h?: number }, pad: boolean): Size {
  const base = pad ? { width: 280, height: 210 } : { width: 220, height: 165 };
  if (w <= 0 || h <= 0) return base;
  const most = { width: base.width, height: (base.width * 4) / 3 };
  const shrink = Math.min(1, most.width / w, most.height / h);
  const grow = Math.max(1, least / (w * shrink), least / (h * shrink));
  return {
    width: Math.min(w * shrink * grow, most.width),
    height: Math.min(h * shrink * grow, most.height),
  };
}
