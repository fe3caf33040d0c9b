import * as MotionTokens from '../../motion/motion_tokens';
import { staggerOf } from '../../motion/settle_in';

/** Lets the blocks of a text, and the items of its lists, fade in one after another. */
export function revealBlocks(text: Element): void {
  const parts = [...text.children].flatMap((block) =>
    block.matches('ul, ol') ? [...block.children] : block,
  );
  parts.forEach((part, index) => {
    part.animate([{ opacity: 0, translate: '0 3px' }, {}], {
      delay: staggerOf({ index, count: parts.length }),
      duration: MotionTokens.base,
      easing: MotionTokens.quint.css,
      fill: 'backwards',
    });
  });
}
