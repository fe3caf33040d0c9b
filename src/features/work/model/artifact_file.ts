/*
 * Fetches a work artifact into the attachment cache and, on request, exports it from there.
 * Expected failures come back as `ok: false` with words for the member, so callers branch on `ok`.
 * The export always fetches first, and the address links both steps.
 */
import * as FailText from '../../../core/fail_text';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import type { MediaActionResult } from '../../../data/media/attachment_media_gateway';
import type { ObserveArtifactVm } from './observe_rows';

/** Where files come from, and where they are kept. */
export interface ArtifactSource {
  readonly client: {
    fetchAttachmentDownloadUrl(id: string): Promise<{ url: string; fileName: string }>;
  };
  readonly cache: Pick<AttachmentCache, 'download' | 'exportCached'>;
}

const failure = '附件下载失败，请稍后重试';

/** Brings the file onto the device; its address there is `url`. */
export async function fetchArtifact(
  { attachmentId, name }: Pick<ObserveArtifactVm, 'attachmentId' | 'name'>,
  { client, cache }: ArtifactSource,
): Promise<{ ok: true; url: string } | { ok: false; message: string }> {
  try {
    const { url, fileName } = await client.fetchAttachmentDownloadUrl(attachmentId);
    // An empty file name from the server falls back to the artifact's own name.
    const result = await cache.download(url, fileName || name);
    // The download address is also the key under which the cached file is found later. An empty
    // message gets the general words.
    return result.ok ? { ok: true, url } : { ok: false, message: result.message || failure };
  } catch (error) {
    return { ok: false, message: FailText.wordsOf(error) ?? failure };
  }
}

/** Saves the file where the member keeps such files. */
export async function exportArtifact(
  artifact: ObserveArtifactVm,
  source: ArtifactSource,
): Promise<MediaActionResult> {
  const file = await fetchArtifact(artifact, source);
  if (!file.ok) return file;
  // Only pictures get a type hint; other files pass undefined.
  const saved = await source.cache.exportCached(file.url, artifact.isImage ? 'image/*' : undefined);
  return saved.ok ? saved : { ok: false, message: saved.message || '操作失败' };
}
