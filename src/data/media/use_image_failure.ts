import { useState } from 'react';
import type { AttachmentCache } from './attachment_cache';

export interface ImageFailure {
  readonly hasFailed: boolean;
  /** For a view that cannot load `src`. */
  readonly noteFailure: () => void;
}

/** Whether the picture cannot be loaded from `src`. Where its file was lost, the server's address follows. */
export function useImageFailure(
  cache: Pick<AttachmentCache, 'lookAgain'>,
  url: string,
  src: string | undefined,
): ImageFailure {
  const [failed, setFailed] = useState<string>();
  const noteFailure = async () => {
    await cache.lookAgain(url);
    setFailed(src);
  };
  return {
    hasFailed: src !== undefined && src === failed,
    noteFailure: () => void noteFailure(),
  };
}
