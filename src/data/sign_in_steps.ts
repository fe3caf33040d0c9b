/*
 * Ties the connection, push and the stores of the data layer to the sign-in state. `followSignIn`
 * applies the present state once and then listens to the auth store, running either `startSession`
 * or `clearSession` at each change. Both reach their objects through the container, so nothing is
 * kept here.
 */
import type { ProviderContainer } from '../core/providers';
import * as DataProviders from './data_providers';

/**
 * Starts what runs while a member is signed in, and empties every store when the sign-in ends, now and at
 * each later change. A new name, picture or token alone starts and stops nothing.
 */
export function followSignIn(container: ProviderContainer): void {
  const authStore = container.get(DataProviders.authStore);
  // Reads the store anew at each call, so the first run and the later changes take the same path.
  const apply = () => {
    if (authStore.value.loggedIn) startSession(container, authStore.value);
    else clearSession(container);
  };
  // It may have ended before this began.
  if (authStore.value.loggedIn || container.get(DataProviders.authBootstrap)) apply();
  container.onDispose(
    authStore.listen((now, before) => {
      // The listener also hears of a new token or name. Without this comparison, each of these
      // would start the connection again.
      if (now.loggedIn !== before.loggedIn) apply();
    }),
  );
}

function startSession(
  container: ProviderContainer,
  { memberId, token }: { memberId: string; token: string },
): void {
  container.get(DataProviders.wsConnectionManager).start(memberId, token);
  container.get(DataProviders.pushManager).handleLoggedIn();
}

/**
 * The connection is stopped before the stores are emptied. A new store with data of a member has
 * to be added here or, as the share sender does, register through `onSignOut`; otherwise its data
 * stays for the next member.
 */
function clearSession(container: ProviderContainer): void {
  container.get(DataProviders.wsConnectionManager).stop();
  container.get(DataProviders.pushManager).handleLoggedOut();
  container.get(DataProviders.messageRepository).clearOnLogout();
  // This one returns a promise that is not awaited, so the stores below are cleared without
  // waiting for it.
  void container.get(DataProviders.keptMessages).clearOnLogout();
  container.get(DataProviders.channelRepository).clearOnLogout();
  container.get(DataProviders.channelWindow).clearOnLogout();
  container.get(DataProviders.readMarker).clearOnLogout();
  container.get(DataProviders.sessionGovernor).clearOnLogout();
  container.get(DataProviders.chatSessionStore).clearOnLogout();
  container.get(DataProviders.channelMemberDirectory).clearOnLogout();
  container.get(DataProviders.channelMosaicDirectory).clearOnLogout();
  container.get(DataProviders.workObserver).clearOnLogout();
  container.get(DataProviders.myAgents).clearOnLogout();
  container.get(DataProviders.contactsRepository).clearOnLogout();
  container.get(DataProviders.meBadgesSource).clear();
  container.get(DataProviders.missionCardCounts).clear();
  container.get(DataProviders.presenceRepository).clearOnLogout();
  container.get(DataProviders.pageTiming).clearOnLogout();
  container.get(DataProviders.friendSocialRepository).clearOnLogout();
  container.get(DataProviders.orgApprovalRepository).clearOnLogout();
  container.get(DataProviders.projectNews).clearOnLogout();
  container.get(DataProviders.notifyPrefsRepository).clearOnLogout();
  container.get(DataProviders.decisionStore).clearOnLogout();
  container.get(DataProviders.mediaTicketManager).stop();
  container.get(DataProviders.attachmentCache).clearOnLogout();
}
