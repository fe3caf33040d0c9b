import { useIsShown } from '../../core/use_is_shown';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { useRootStack } from '../../motion/pages/page_context';
import { useReports } from '../../widgets/overlays/use_reports';
import { AvatarCropError } from './crop_error';
import type { AvatarShape } from './crop_geometry';

/**
 * Lets the member cut an avatar out of a picture: gives a square PNG of at most 512 pixels a side, or undefined when
 * the member backed out. Fails with an `AvatarCropError`.
 */
function useAvatarCrop(): (picture: Blob, shape: AvatarShape) => Promise<Blob | undefined> {
  const stack = useRootStack();
  const isShown = useIsShown();
  return async (picture, shape) => {
    const loading = import('./show_crop').catch(() => {
      throw new AvatarCropError('无法连接服务器，请检查网络后重试。');
    });
    const { showCrop } = await loading;
    return showCrop({ stack, picture, shape, isWanted: isShown });
  };
}

/** The same for a picture that the member takes, or chooses from the gallery. Tells them itself what went wrong. */
export function usePickAndCrop() {
  const gateway = useProvider(DataProviders.mediaCaptureGateway);
  const crop = useAvatarCrop();
  const reports = useReports();
  const isShown = useIsShown();
  return async (shape: AvatarShape, { camera = false } = {}): Promise<Blob | undefined> => {
    const { file: picked, error } = await gateway.pickImage(camera);
    if (error !== undefined) reports.failed(error);
    if (!picked || !isShown()) return undefined;
    try {
      return await crop(picked.file, shape);
    } catch (failure) {
      if (!(failure instanceof AvatarCropError)) throw failure;
      reports.failed(failure.message);
      return undefined;
    }
  };
}
