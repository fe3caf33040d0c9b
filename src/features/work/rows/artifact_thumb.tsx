/*
 * Shows an image artifact as a small picture and any other file as a badge with its extension. The
 * picture is fetched through the attachment cache, which gives a url, and that url is then turned
 * into a source to draw. A failure at either stage ends in the same icon that stands there during
 * the wait.
 */
import { useEffect, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { useImageSrc } from '../../../data/media/use_attachment';
import { useImageFailure } from '../../../data/media/use_image_failure';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { ArrivingImage } from '../../../widgets/viewer/arriving_image';
import { fetchArtifact } from '../model/artifact_file';
import type { ObserveArtifactVm } from '../model/observe_rows';
import styles from './artifact_thumb.module.css';

/** A larger picture is not decoded for so small a place. */
const mostBytes = 20 * 1024 * 1024;

/** The picture itself in small, or what kind of file it is. */
export function ArtifactThumb({ artifact }: { artifact: ObserveArtifactVm }) {
  if (artifact.isImage) return <Picture artifact={artifact} />;
  return <span className={styles.badge}>{badgeOf(artifact.name)}</span>;
}

/**
 * Takes at most four characters after the last dot: "report.xlsx" gives XLSX, "data.parquet" gives
 * PARQ, "a.tar.gz" gives GZ. A name without a dot gives FILE.
 */
function badgeOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? 'FILE' : name.slice(dot + 1, dot + 5).toUpperCase();
}

function Picture({ artifact: { attachmentId, name } }: { artifact: ObserveArtifactVm }) {
  const client = useProvider(DataProviders.restClient);
  const cache = useProvider(DataProviders.attachmentCache);
  const [url, setUrl] = useState('');
  const [failed, setFailed] = useState(false);
  useEffect(() => {
    // Each run of the effect has its own flag, so an answer that comes after unmounting, or for an
    // earlier attachment, changes nothing.
    let isShown = true;
    void fetchArtifact({ attachmentId, name }, { client, cache }).then((file) => {
      if (!isShown) return;
      // A file of unknown size counts as 0 bytes and is shown. The limit itself, 20,971,520 bytes,
      // still passes.
      if (file.ok && (cache.byteSizeOf(file.url) ?? 0) <= mostBytes) setUrl(file.url);
      else setFailed(true);
    });
    return () => {
      isShown = false;
    };
  }, [attachmentId, name, client, cache]);
  const src = useImageSrc(cache, url);
  const { hasFailed, noteFailure } = useImageFailure(cache, url, src);
  const icon = <ChatIcon kind="image" size={18} />;
  return (
    <span className={styles.picture}>
      {failed || hasFailed ? (
        icon
      ) : (
        <ArrivingImage src={src || undefined} waiting={icon} onError={noteFailure} />
      )}
    </span>
  );
}
