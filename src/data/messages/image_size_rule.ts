/** At which size pictures are decoded, and which are too large to be decoded at all. */

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

const pixelLimit = 50_000_000;

/** The size that covers `box` on a screen of this density; a square for a picture of unknown size. */
export function cover(
  box: PixelSize,
  { pixelRatio, w = 0, h = 0 }: { pixelRatio: number; w?: number; h?: number },
): PixelSize {
  if (w > 0 && h > 0) {
    const width = Math.ceil(w * Math.max(box.width / w, box.height / h) * pixelRatio);
    return { width, height: Math.round((width * h) / w) };
  }
  const side = Math.ceil(Math.max(box.width, box.height) * pixelRatio * 2);
  return { width: side, height: side };
}

/** What a picture in the full-screen viewer is fitted into: enough to zoom in four times. */
export function viewer(view: PixelSize, pixelRatio: number): PixelSize {
  return {
    width: Math.ceil(view.width * pixelRatio * 4),
    height: Math.ceil(view.height * pixelRatio * 4),
  };
}

/** Only JPEGs are decoded at a smaller size; other large pictures would take too much memory. */
export function overPixelLine(picture: {
  w?: number;
  h?: number;
  mime?: string;
  name?: string;
}): boolean {
  const { w, h, mime, name } = picture;
  if (w === undefined || h === undefined || w * h <= pixelLimit) return false;
  return !isJpeg(mime?.toLowerCase() ?? '', name?.toLowerCase() ?? '');
}

function isJpeg(mime: string, name: string): boolean {
  if (mime.startsWith('image/')) return mime === 'image/jpeg' || mime === 'image/jpg';
  return name.endsWith('.jpg') || name.endsWith('.jpeg');
}
