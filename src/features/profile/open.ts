import { openAgentArchive } from '../agents/open';
import { type ProfileRequest, useProfileOpener } from './profile_opener';

export type { ProfileRequest };

/**
 * Opens the card of a person or an agent; resolves once it is closed. The member has none of their own. What the
 * card leads to opens on the screen that this view is on.
 */
export function useOpenProfile(): (profile: ProfileRequest) => Promise<void> {
  return useProfileOpener(openAgentArchive);
}
