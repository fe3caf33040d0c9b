import { useEffect, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { useImageSrc } from '../../data/media/use_attachment';
import { type ImageFailure, useImageFailure } from '../../data/media/use_image_failure';
import * as ImageSizeRule from '../../data/messages/image_size_rule';
import type { MessageMedia } from '../../protocol/message';

/** The picture of a message. */
export interface ChatPicture {
  readonly media: MessageMedia;
  /** The picture itself, while the member's own message is on its way. */
  readonly file?: Blob;
}

export interface PictureSource extends ImageFailure {
  /** Undefined while it is searched for, and for what is too large to be shown. */
  readonly src: string | undefined;
  readonly tooLarge: boolean;
}

/** Where to show the picture from. One of more than `mostBytes` is neither fetched nor decoded. */
export function usePictureSource({ media, file }: ChatPicture, mostBytes: number): PictureSource {
  const { url, name, size } = media;
  const cache = useProvider(DataProviders.attachmentCache);
  const bytes = useRead(cache.changesOf(url), () => cache.imageBytesOf(url, size)) ?? 0;
  const tooLarge = bytes > mostBytes || ImageSizeRule.overPixelLine(media);
  const local = useObjectUrl(tooLarge ? undefined : file);
  const remote = useImageSrc(cache, tooLarge || file ? '' : url, name);
  const src = file ? local : remote || undefined;
  return { src, tooLarge, ...useImageFailure(cache, url, src) };
}

function useObjectUrl(file: Blob | undefined): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const lent = URL.createObjectURL(file);
    setUrl(lent);
    return () => URL.revokeObjectURL(lent);
  }, [file]);
  return url;
}
