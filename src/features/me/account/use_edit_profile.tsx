/*
 * Opens the profile form, saves what was changed in it and then brings the result into the app's
 * own state. The form calls `save` itself and hands back the changed fields; only after that are
 * the auth store and `signature` updated, so nothing changes on screen ahead of the server.
 */
import { useProvider } from '../../../core/use_provider';
import { answerOrRead } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import * as MotionTokens from '../../../motion/motion_tokens';
import { useFormSheet } from '../../../widgets/forms/use_form_sheet';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import type { OwnSignature } from './own_signature';
import { MeProfileSheet, type Profile } from './profile_sheet';

/** Lets the member change their name and signature. */
export function useEditProfile(signature: OwnSignature): () => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const isOffline = useOfflineGuard();
  const showForm = useFormSheet<Profile>('profile');
  // A field that isn't in `changes` is compared with itself and so passes. With `{ name: 'A' }`
  // only the name has to match, whatever the signature is; a signature missing from the detail
  // counts as empty.
  const save = (memberId: string, changes: Partial<Profile>) =>
    answerOrRead(
      client.updateProfile(memberId, changes),
      () => client.fetchUserDetail(memberId),
      ({ user, signature = '' }) =>
        user.name === (changes.name ?? user.name) && signature === (changes.signature ?? signature),
    );
  return async () => {
    const { memberId } = auth.value;
    if (isOffline() || !memberId) return;
    const changes = await showForm<Partial<Profile>>(memberId, (form) => (
      <MeProfileSheet {...form} signature={signature} save={(changes) => save(memberId, changes)} />
    ));
    if (!changes) return;
    // The sheet has nearly gone, so that the change can be seen.
    await new Promise((resolve) => setTimeout(resolve, MotionTokens.base));
    // The tests are for `undefined` and not for falsy values, because an empty signature is a
    // change too: it clears the old one.
    if (changes.name !== undefined) {
      const { avatar } = auth.value;
      auth.applyUserUpdated({ id: memberId, displayName: changes.name, avatar });
    }
    if (changes.signature !== undefined) signature.change(changes.signature);
  };
}
