/*
 * Wires the share classes to the platform and to the data layer. The inbox and the sender get
 * their folders from the same provider, and the sender hands batches back to the inbox from
 * `shareInbox`. Making the inbox also starts it, so listening to the host begins there.
 */
import { type Provider, provider } from '../../core/providers';
import { nowMs } from '../../core/time_stamp_util';
import { imageSizeOf } from '../../platform/image_size';
import { BrowserTabClaims } from '../../platform/tab_claims';
import * as DataProviders from '../data_providers';
import * as PlatformProviders from '../platform_providers';
import { HostShares } from './host_shares';
import { ShareFolders } from './share_folders';
import { ShareInbox } from './share_inbox';
import { ShareSender } from './share_sender';

const shareFolders: Provider<ShareFolders> = provider(
  'shareFolders',
  (ref) =>
    new ShareFolders({
      files: ref.get(PlatformProviders.files),
      tabs: new BrowserTabClaims(),
      now: nowMs,
    }),
);

export const shareInbox: Provider<ShareInbox> = provider('shareInbox', (ref) => {
  const folders = ref.get(shareFolders);
  const inbox = new ShareInbox({
    folders,
    host: new HostShares(ref.get(PlatformProviders.host), folders),
  });
  // Not awaited, because the provider has to return the inbox at once; `pending` changes when a
  // batch has been taken.
  void inbox.start();
  // Whoever was sending has signed out in another tab. The next member is not to hear of it.
  if (!ref.get(DataProviders.authStore).value.loggedIn) void folders.sweepSent();
  ref.onDispose(() => inbox.dispose());
  return inbox;
});

export const shareSender: Provider<ShareSender> = provider('shareSender', (ref) => {
  const sender = new ShareSender({
    queue: ref.get(DataProviders.sendQueue),
    messages: ref.get(DataProviders.messageRepository),
    kept: ref.get(DataProviders.keptMessages),
    inbox: ref.get(shareInbox),
    folders: ref.get(shareFolders),
    imageSizeOf,
  });
  ref.onDispose(() => sender.dispose());
  // Signing out and disposing differ: the first releases the batches still uploading, the second
  // only ends the watch and leaves their files for the next sweep.
  DataProviders.onSignOut(ref, () => sender.clearOnLogout());
  return sender;
});
