import { useEffect, useLayoutEffect, useState } from 'react';
import { useRead } from '../../core/use_value';
import type { FileLoan } from '../../platform/file_urls';
import type { AttachmentCache, AttachmentState } from './attachment_cache';
import { deriveCacheKey } from './attachment_key';

/** What is known of an attachment. It is looked for on the device, and not fetched. */
export function useAttachment(cache: AttachmentCache, url: string): AttachmentState {
  useEffect(() => cache.ensureQueried(url), [cache, url]);
  return useRead(cache.changesOf(url), () => cache.stateOf(url));
}

/**
 * The address to show a picture from: that on the server until the cache has the file, which this
 * makes it fetch. Undefined only while the device is searched, so that nothing loads twice.
 */
export function useImageSrc(
  cache: AttachmentCache,
  url: string,
  fileName = '',
): string | undefined {
  const [shown, setShown] = useState<{ url: string; src: string }>();
  // Before the browser paints: a picture that is on screen elsewhere is there from the first frame.
  useLayoutEffect(() => {
    let loan: FileLoan | undefined;
    let isOver = false;
    const show = (src: string) => {
      if (!isOver) setShown((old) => (old?.url === url && old.src === src ? old : { url, src }));
    };
    const showRemote = () => show(cache.signedRemoteUrl(url));
    const update = () => {
      cache.ensureQueried(url, { auto: true, fileName });
      loan ??= cache.lend(url);
      const isSearched = cache.statusOf(url) === 'unknown' && deriveCacheKey(url) !== undefined;
      if (loan?.readyUrl) show(loan.readyUrl);
      else if (loan) loan.url.then((file) => (file ? show(file) : showRemote()), showRemote);
      else if (!isSearched) showRemote();
    };
    update();
    const unlisten = cache.changesOf(url).listen(update);
    return () => {
      isOver = true;
      unlisten();
      loan?.release();
    };
  }, [cache, url, fileName]);
  return shown?.url === url ? shown.src : undefined;
}
