import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { AvatarCropPage } from './avatar_crop_page';
import type { AvatarShape } from './crop_geometry';
import { openPicture } from './crop_picture';
import { RoundCropPage } from './round_crop_page';

/** Shows the page and gives what was cut out there. Fails with an `AvatarCropError`. */
export async function showCrop({
  stack,
  picture: file,
  shape,
  isWanted,
}: {
  stack: PageStack;
  picture: Blob;
  shape: AvatarShape;
  /** Asked once the picture is ready: whoever wanted it may have gone. */
  isWanted: () => boolean;
}): Promise<Blob | undefined> {
  const picture = await openPicture(file);
  if (!isWanted()) {
    picture.release();
    return undefined;
  }
  const Page = shape === 'round' ? RoundCropPage : AvatarCropPage;
  const entry = stack.open(
    MotionRoutes.fade<Blob>((page) => <Page page={page} picture={picture} />),
  );
  // It can be seen until the page has faded out.
  void entry.gone.then(() => picture.release());
  return entry.result;
}
