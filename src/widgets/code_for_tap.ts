/**
 * Loads what a tap opens, where nothing can be shown before the code is there. A further tap that comes meanwhile gets
 * undefined: it would open the same a second time.
 */
export function codeForTap<Code>(load: () => Promise<Code>): () => Promise<Code | undefined> {
  let isAwaited = false;
  return async () => {
    if (isAwaited) return undefined;
    isAwaited = true;
    try {
      return await load();
    } finally {
      isAwaited = false;
    }
  };
}
