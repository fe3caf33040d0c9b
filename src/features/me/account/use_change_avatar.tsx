/*
 * Takes a new avatar from a choice of source through cropping and upload into the auth store,
 * which is where the rest of the app reads it from. The caller gets `change`, which runs these
 * steps in order, and `busy`, which covers the upload alone. A step that yields nothing ends the
 * run quietly, while an upload that fails is reported.
 */
import { useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { answerOrRead } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { KelvoSheetItem } from '../../../widgets/overlays/sheet_item';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { usePickAndCrop } from '../../avatar_crop/open';
import { SheetTitle } from '../sheet_title';

/** Takes the member from the choice of a picture to their new avatar. */
export function useChangeAvatar() {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const { pad } = useOverlayFrame();
  const pickAndCrop = usePickAndCrop();
  const isOffline = useOfflineGuard();
  const reports = useReports();
  const isShown = useIsShown();
  const [busy, setBusy] = useState(false);

  // The answer is an object and not a bare boolean, so that the album, `{ camera: false }`, is
  // still truthy and can be told from a sheet that was closed without a choice.
  const askForSource = (anchor: DOMRect) =>
    overlays.showSheet<{ camera: boolean }>(
      (page, isPopover) => (
        <>
          {!isPopover && <SheetTitle text="更换头像" />}
          <KelvoSheetItem
            icon={<KelvoLineIcon kind="camera" size={20} />}
            label="拍照"
            compact={isPopover}
            onClick={() => page.pop({ camera: true })}
          />
          <KelvoSheetItem
            icon={<KelvoLineIcon kind="image" size={20} />}
            label="从相册选择"
            compact={isPopover}
            onClick={() => page.pop({ camera: false })}
          />
        </>
      ),
      { preferPopover: pad, anchor },
    );

  async function upload(picture: Blob) {
    const { memberId } = auth.value;
    if (!memberId) return;
    setBusy(true);
    try {
      // Read before the answer is awaited: a detail that is read afterwards proves the upload only
      // by an avatar that differs from this one.
      const { avatar: old } = auth.value;
      const { user } = await answerOrRead(
        client.uploadAvatar(picture, memberId),
        () => client.fetchUserDetail(memberId),
        ({ user }) => user.avatar !== old,
      );
      // The name is read afresh after the wait, so that a rename made during the upload isn't
      // overwritten with the earlier one.
      auth.applyUserUpdated({ id: memberId, displayName: auth.value.name, avatar: user.avatar });
    } catch (error) {
      reports.failed(FailText.headed(error, '没能更换头像'));
    } finally {
      setBusy(false);
    }
  }

  return {
    busy,
    /** `anchor` is where the avatar is, in the window. */
    async change(anchor: DOMRect): Promise<void> {
      if (busy || isOffline()) return;
      const source = await askForSource(anchor);
      // Asked after each wait, since the member can leave while the sheet or the cropping is open.
      if (!source || !isShown()) return;
      const picture = await pickAndCrop('round', source);
      if (picture && isShown()) await upload(picture);
    },
  };
}
