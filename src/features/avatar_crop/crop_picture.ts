import { AvatarCropError } from './crop_error';
import type { CropFrame, Placement, Size } from './crop_geometry';
import * as CropGeometry from './crop_geometry';

/** The largest file that an avatar is made of: 20 MiB. */
const maxBytes = 20_971_520;
const tooLarge = '图片超过 20MB，请换一张小一点的';
const unreadable = '图片解析失败，请换一张';
export const exportFailed = '图片处理失败，请换一张';

/** A picture that is ready to be shown, until it is given back. */
export interface CropPicture {
  readonly image: HTMLImageElement;
  readonly size: Size;
  release(): void;
}

/** Fails with an `AvatarCropError`. */
export async function openPicture(file: Blob): Promise<CropPicture> {
  if (file.size > maxBytes) throw new AvatarCropError(tooLarge);
  const url = URL.createObjectURL(file);
  const image = new Image();
  image.src = url;
  const release = () => URL.revokeObjectURL(url);
  try {
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    if (width === 0 || height === 0) throw new Error('a picture without pixels');
    return { image, size: { width, height }, release };
  } catch {
    release();
    throw new AvatarCropError(unreadable);
  }
}

/** The square under the window as a PNG; `side` is how large it gets. Fails with an `AvatarCropError`. */
export async function cutOut(
  { image }: CropPicture,
  frame: CropFrame,
  placement: Placement,
  side?: number,
): Promise<Blob> {
  const source = CropGeometry.sourceOf(frame, placement);
  const output = side ?? CropGeometry.outputSideOf(source.side);
  const canvas = document.createElement('canvas');
  canvas.width = output;
  canvas.height = output;
  const pen = canvas.getContext('2d');
  if (!pen) throw new AvatarCropError(exportFailed);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(image, source.x, source.y, source.side, source.side, 0, 0, output, output);
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!png) throw new AvatarCropError(exportFailed);
  return png;
}
