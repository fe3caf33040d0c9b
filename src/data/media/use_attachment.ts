import { useEffect, useLayoutEffect, useState } from 'react';
import { useRead } from '../../core/use_value';
import type { FileLoan } from '../../platform/file_urls';
import type { AttachmentCache, AttachmentState } from './attachment_cache';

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
  const [shown, setShown] = useState(() => ({ url, src: cache.readySrc(url) }));
  // Before the browser paints: another `url` must not leave the place empty for a frame.
  useLayoutEffect(() => {
    let loan: FileLoan | undefined;
    let isOver = false;
    const show = (src: string | undefined) => {
      if (isOver || src === undefined) return;
      setShown((old) => (old.url === url && old.src === src ? old : { url, src }));
    };
    const showRemote = () => show(cache.signedRemoteUrl(url));
    const update = () => {
      cache.ensureQueried(url, { auto: true, fileName });
      if (loan && cache.localPathOf(url) === undefined) {
        // The file was lost.
        loan.release();
        loan = undefined;
      }
      loan ??= cache.lend(url);
      if (!loan || loan.readyUrl) show(loan?.readyUrl ?? cache.readySrc(url));
      else loan.url.then((file) => (file ? show(file) : showRemote()), showRemote);
    };
    // Of a list that flies past, most pictures are gone before the browser has time to look for them.
    const isSearched = cache.statusOf(url) === 'unknown' && cache.readySrc(url) === undefined;
    const search = isSearched ? requestIdleCallback(update, { timeout: 1000 }) : undefined;
    if (search === undefined) update();
    const unlisten = cache.changesOf(url).listen(update);
    return () => {
      isOver = true;
      if (search !== undefined) cancelIdleCallback(search);
      unlisten();
      loan?.release();
    };
  }, [cache, url, fileName]);
  return shown.url === url ? shown.src : undefined;
}
