import type { PageStack } from '../motion/pages/page_stack';

/**
 * Loads what a tap opens on `stack`, where nothing can be shown before the code is there. Gives undefined when it is not
 * wanted any more by then: the member has tapped again, or is on another page.
 */
export function codeForTap<Code>(
  load: () => Promise<Code>,
): (stack: PageStack) => Promise<Code | undefined> {
  let taps = 0;
  return async (stack) => {
    taps += 1;
    const tap = taps;
    const { value: pages } = stack.entries;
    const code = await load();
    return tap === taps && stack.entries.value === pages ? code : undefined;
  };
}
