import { useRef } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import * as MotionTokens from '../../../motion/motion_tokens';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import type { OwnSignature } from './own_signature';
import { MeProfileSheet, type Profile } from './profile_sheet';

/** Lets the member change their name and signature. */
export function useEditProfile(signature: OwnSignature): () => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const isOffline = useOfflineGuard();
  /** It waits there until it is saved or given up. */
  const draft = useRef(new ValueNotifier<Partial<Profile>>({}));
  // Another one: the sheet still shows this one while it closes.
  const forget = () => {
    draft.current = new ValueNotifier({});
  };
  return async () => {
    const { memberId, name, account = '' } = auth.value;
    if (isOffline() || !memberId) return;
    const changes = await overlays.showSheet<Partial<Profile>>((page) => (
      <MeProfileSheet
        page={page}
        name={name || account}
        signature={signature}
        draft={draft.current}
        save={(changes) => client.updateProfile(memberId, changes)}
        onGiveUp={forget}
      />
    ));
    if (!changes) return;
    forget();
    // The sheet has nearly gone, so that the change can be seen.
    await new Promise((resolve) => setTimeout(resolve, MotionTokens.base));
    if (changes.name !== undefined) {
      const { avatar } = auth.value;
      auth.applyUserUpdated({ id: memberId, displayName: changes.name, avatar });
    }
    if (changes.signature !== undefined) signature.change(changes.signature);
  };
}
