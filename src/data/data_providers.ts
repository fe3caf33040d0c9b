/*
 * Wires the app's long-lived objects together: each provider's factory gets what it needs through
 * `ref` and hands it to a constructor. Live traffic enters through the connection manager, which
 * passes it to the repositories and stores as receivers, while outgoing frames take its
 * `sendJson`. Where two objects need each other, one of them is looked up inside a callback or
 * attached once both exist. Turning such a late lookup into a direct one can close a circle of
 * factories that wait for each other. Listeners and objects that have to be ended are tied to
 * `ref.onDispose`.
 */
import { Emitter } from '../core/notifier';
import { type Provider, provider } from '../core/providers';
import { BrowserImagePicker } from '../platform/image_picker';
import { imageSizeOf } from '../platform/image_size';
import { BrowserVoiceRecorder } from '../platform/voice_recorder';
import { ChannelMemberDirectory } from './channels/channel_member_directory';
import { DecisionStore } from './channels/decision_store';
import { keepingTexts } from './keeping_texts';
import { ResyncCoordinator } from './link/resync_coordinator';
import { SessionGovernor } from './link/session_governor';
import { WorkObserver } from './link/work_observer';
import { WsConnectionManager } from './link/ws_connection_manager';
import { MediaCaptureGateway } from './media/media_capture_gateway';
import { ChatSessionStore } from './messages/chat_session_store';
import { KeptMessages } from './messages/kept_messages';
import { MessageRepository } from './messages/message_repository';
import { ReadMarker } from './messages/read_marker';
import { SendQueue } from './messages/send_queue';
import { UnsentFiles } from './messages/unsent_files';
import { onAgentMadeElsewhere } from './people/agents_made_elsewhere';
import { ContactsRepository } from './people/contacts_repository';
import { FriendSocialRepository } from './people/friend_social_repository';
import * as MyAgentsLoader from './people/my_agents_loader';
import { NotifyPrefsRepository } from './people/notify_prefs_repository';
import { OrgApprovalRepository } from './people/org_approval_repository';
import * as PlatformProviders from './platform_providers';
import { MissionCardCounts } from './projects/mission_card_counts';
import {
  apiServer,
  attachmentCache,
  authStore,
  channelMosaicDirectory,
  channelRepository,
  channelWindow,
  knownMembers,
  meBadgesSource,
  mediaTicketManager,
  memberId,
  myAgents,
  onSignOut,
  presenceRepository,
  projectNews,
  pushManager,
  restClient,
  steadyReads,
  userCards,
} from './start_providers';

/*
 * All the app's long-lived objects. Those declared here come right after the first screen. What belongs to that screen
 * imports `start_providers.ts` alone.
 */
export * from './start_providers';

/**
 * The session store is looked up when a scope is asked for, not while the governor is built. The
 * governor can send only once the connection manager has given it `sendFrame`.
 */
export const sessionGovernor: Provider<SessionGovernor> = provider(
  'sessionGovernor',
  (ref) => new SessionGovernor((channelId) => ref.get(chatSessionStore).scopeOf(channelId)),
);

export const channelMemberDirectory: Provider<ChannelMemberDirectory> = provider(
  'channelMemberDirectory',
  (ref) =>
    new ChannelMemberDirectory({
      client: ref.get(restClient),
      reads: ref.get(steadyReads),
      known: ref.get(knownMembers),
      currentMemberId: memberId(ref),
    }),
);

/**
 * Needs nothing to be built; the connection manager later supplies its `sendFrame` and reports
 * connection states to it.
 */
export const workObserver: Provider<WorkObserver> = provider(
  'workObserver',
  () => new WorkObserver(),
);

/** The users whose profile changed, though it may be in what only the server can tell. */
export const profileChanges: Provider<Emitter<string>> = provider(
  'profileChanges',
  () => new Emitter<string>(),
);

/**
 * Gathers what has to be read again after a gap in the connection. The repositories are handed
 * over ready built, while the callbacks look up theirs when they run.
 */
export const resyncCoordinator: Provider<ResyncCoordinator> = provider(
  'resyncCoordinator',
  (ref) => {
    const client = ref.get(restClient);
    const agents = ref.get(myAgents);
    const resync = new ResyncCoordinator({
      reads: ref.get(steadyReads),
      currentMemberId: memberId(ref),
      myAgents: agents,
      channels: ref.get(channelRepository),
      channelWindow: ref.get(channelWindow),
      channelMembers: ref.get(channelMemberDirectory),
      messages: ref.get(messageRepository).history,
      sessions: ref.get(chatSessionStore),
      presence: ref.get(presenceRepository),
      notifyPrefs: ref.get(notifyPrefsRepository),
      friends: ref.get(friendSocialRepository),
      orgApprovals: ref.get(orgApprovalRepository),
      projects: ref.get(projectNews),
      loadMyAgents: async (isStale) => {
        await MyAgentsLoader.refresh({ client, myAgents: agents, isStale });
        // The refresh takes time, so staleness is asked about again afterwards: a run that was
        // overtaken meanwhile must not touch the contacts.
        if (!isStale()) ref.get(contactsRepository).refreshAgents();
      },
      mediaTickets: ref.get(mediaTicketManager),
      retryAttachments: () => ref.get(attachmentCache).retryOnReconnect(),
    });
    const sources = {
      channels: ref.get(channelRepository),
      cards: ref.get(userCards),
      myAgents: agents,
      memberId: memberId(ref),
    };
    // Nobody waits for this refresh, hence the `void`; it goes through the coordinator rather than
    // straight to the loader.
    onAgentMadeElsewhere(sources, () => void resync.refreshMyAgents());
    resync.onReconnected = (openChannelId) => {
      ref.get(decisionStore).onReconnected(openChannelId);
    };
    return resync;
  },
);

/**
 * The hub of live traffic. Building it also builds every receiver listed here, so none of their
 * factories may get this provider directly. The decision store, for one, reaches it through the
 * send queue and therefore looks that queue up only when it sends.
 */
export const wsConnectionManager: Provider<WsConnectionManager> = provider(
  'wsConnectionManager',
  (ref) => {
    const auth = ref.get(authStore);
    const observer = ref.get(workObserver);
    const governor = ref.get(sessionGovernor);
    // Its hooks must be in the message repository before the first live message.
    ref.get(chatSessionStore);
    const manager = new WsConnectionManager({
      server: ref.get(apiServer),
      lifecycle: ref.get(PlatformProviders.lifecycle),
      connectivity: ref.get(PlatformProviders.connectivity),
      receivers: {
        messages: ref.get(messageRepository),
        channels: ref.get(channelRepository),
        channelMembers: ref.get(channelMemberDirectory),
        channelMosaics: ref.get(channelMosaicDirectory),
        decisions: ref.get(decisionStore),
        presence: ref.get(presenceRepository),
        contacts: ref.get(contactsRepository),
        friends: ref.get(friendSocialRepository),
        orgApprovals: ref.get(orgApprovalRepository),
        notifyPrefs: ref.get(notifyPrefsRepository),
        projects: ref.get(projectNews),
        sessionGovernor: governor,
        workObserver: observer,
        resync: ref.get(resyncCoordinator),
        // The emitter comes last, so whoever listens for profile changes hears of one after the
        // sign-in data and the member's agents were handed it.
        onUserUpdated: (user) => {
          auth.applyUserUpdated(user);
          ref.get(myAgents).applyUserUpdated(user);
          ref.get(profileChanges).emit(user.id);
        },
      },
      onIdentifyRejected: () => auth.forceLogout(),
    });
    // The manager takes both objects as receivers, so their way to send can be set only after it
    // exists. `sendJson` is passed on without its object and so has to work when called detached
    // from the manager.
    governor.sendFrame = manager.sendJson;
    observer.sendFrame = manager.sendJson;
    ref.get(pushManager).attachRegistrationIdListener((id) => manager.updateRegistrationId(id));
    for (const follower of [observer, ref.get(steadyReads)]) {
      // `listen` returns what ends the listening, and that is handed on to run at disposal.
      ref.onDispose(manager.state.listen((state) => follower.handleConnectionState(state)));
    }
    ref.onDispose(() => manager.dispose());
    return manager;
  },
);

export const messageRepository: Provider<MessageRepository> = provider(
  'messageRepository',
  (ref) => {
    const channels = ref.get(channelRepository);
    const messages = new MessageRepository(channels, ref.get(restClient), ref.get(steadyReads));
    // The hook ties the two repositories together: when a chat's row goes, the history leaves that
    // chat's window as well. It is a single property, so assigning it elsewhere would replace this
    // link.
    channels.onRowRemoved = (channelId) => messages.history.exitWindow(channelId);
    return messages;
  },
);

export const unsentFiles: Provider<UnsentFiles> = provider(
  'unsentFiles',
  (ref) => new UnsentFiles(ref.get(PlatformProviders.files)),
);

/**
 * Kept messages get their text storage from `keepingTexts`. The decision store uses the same
 * helper with a different last argument, and the two should stay distinct.
 */
export const keptMessages: Provider<KeptMessages> = provider('keptMessages', (ref) => {
  const others = {
    files: ref.get(unsentFiles),
    storage: ref.get(PlatformProviders.storage),
    memberId: memberId(ref),
    messages: ref.get(messageRepository),
  };
  return keepingTexts(ref, (texts) => new KeptMessages({ texts, ...others }), 'unsent.');
});

export const chatSessionStore: Provider<ChatSessionStore> = provider('chatSessionStore', (ref) => {
  const messages = ref.get(messageRepository);
  const sessions = new ChatSessionStore({
    memberId: memberId(ref),
    calls: ref.get(restClient),
    channels: ref.get(channelRepository),
    myAgents: ref.get(myAgents),
    messages: messages.history,
    ownMessages: messages.own,
    presence: ref.get(presenceRepository),
    contacts: ref.get(contactsRepository),
    reads: ref.get(steadyReads),
  });
  // The store needs the repository's history and own messages to be built, and the repository
  // needs the store's hooks, so the second half of the link is made here. Until this has run,
  // messages pass without the hooks, which is why the connection manager gets this store before it
  // connects anything.
  messages.attachSessionHooks(sessions);
  return sessions;
});

/**
 * Gets the connection manager directly, so nothing the manager builds may ask for this queue
 * during its own construction.
 */
export const sendQueue: Provider<SendQueue> = provider('sendQueue', (ref) => {
  const auth = ref.get(authStore);
  const manager = ref.get(wsConnectionManager);
  const queue = new SendQueue({
    memberId: memberId(ref),
    // Read anew on each call, so a changed name counts at once. An empty name falls through to the
    // account: with name '' and account 'ann' the result is 'ann', and with neither it is ''.
    memberName: () => auth.value.name || auth.value.account || '',
    messages: ref.get(messageRepository),
    sessions: ref.get(chatSessionStore),
    sendFrame: manager.sendJson,
    suspectHalfOpen: () => manager.suspectHalfOpen(),
    // The user id is taken at the moment of the upload, unlike `memberId` above, which is fixed
    // when the queue is built.
    upload: ({ file, name }) =>
      ref.get(restClient).uploadFile({ file, name, userId: auth.value.memberId ?? '' }),
    warm: (url, name) => ref.get(attachmentCache).warmUploaded(url, name),
  });
  // Ties the queue to the sign-in: its logout clearing runs when the member signs out.
  onSignOut(ref, () => queue.clearOnLogout());
  return queue;
});

export const readMarker: Provider<ReadMarker> = provider('readMarker', (ref) => {
  const manager = ref.get(wsConnectionManager);
  const marker = new ReadMarker(ref.get(channelRepository), manager);
  // The marker follows the connection's state for as long as this provider lives.
  ref.onDispose(manager.state.listen((state) => marker.handleConnectionState(state)));
  return marker;
});

export const decisionStore: Provider<DecisionStore> = provider(
  'decisionStore',
  (ref) =>
    new DecisionStore({
      client: ref.get(restClient),
      channels: ref.get(channelRepository),
      // This must stay a late lookup: the send queue needs the connection manager, which in turn
      // needs this store as a receiver.
      send: (answer) => ref.get(sendQueue).sendDecisionAnswer(answer),
      kept: keepingTexts(ref, (texts) => texts, 'decisions.'),
    }),
);

export const mediaCaptureGateway: Provider<MediaCaptureGateway> = provider(
  'mediaCaptureGateway',
  () =>
    new MediaCaptureGateway({
      picker: new BrowserImagePicker(),
      imageSizeOf,
      // Each call makes a new recorder, whereas the one picker serves the gateway throughout.
      createRecorder: () => new BrowserVoiceRecorder(),
    }),
);

export const missionCardCounts: Provider<MissionCardCounts> = provider(
  'missionCardCounts',
  (ref) => {
    const client = ref.get(restClient);
    const counts = new MissionCardCounts((missionId) => client.fetchMissionCounts(missionId));
    // The counts have an end of their own, so they are disposed of together with the provider.
    ref.onDispose(() => counts.dispose());
    return counts;
  },
);

export const contactsRepository: Provider<ContactsRepository> = provider(
  'contactsRepository',
  (ref) => {
    const channels = ref.get(channelRepository);
    const agents = ref.get(myAgents);
    const contacts = new ContactsRepository({
      client: ref.get(restClient),
      cards: ref.get(userCards),
      currentMemberId: memberId(ref),
      // A function rather than the page itself, so the contacts see the agents as they are when
      // they ask.
      knownAgents: () => agents.page,
      // A remark given to a contact is passed on to the chat rows, which hold names of their own.
      onRemark: (userId, remark) => channels.applyRemarkLocal(userId, remark),
    });
    // Only its chat tells that an agent was deleted on another device.
    channels.rowChanges.listen((channelId = '') => {
      // A change without a channel id, or of a chat that has no row, yields an empty object and
      // ends at the next line. For a deactivated peer, each later change of its row comes through
      // here again, so forgetting an agent has to bear repetition.
      const { peerId, peerDeactivated } = channels.channelOf(channelId) ?? {};
      if (!peerId || !peerDeactivated) return;
      contacts.forgetAgent(peerId);
      ref.get(profileChanges).emit(peerId);
    });
    return contacts;
  },
);

/**
 * Friends and organisation approvals are built on the same contacts and the same badge source, so
 * what one of them changes there is shared with the other.
 */
export const friendSocialRepository: Provider<FriendSocialRepository> = provider(
  'friendSocialRepository',
  (ref) =>
    new FriendSocialRepository({
      client: ref.get(restClient),
      currentMemberId: memberId(ref),
      contacts: ref.get(contactsRepository),
      badges: ref.get(meBadgesSource),
      reads: ref.get(steadyReads),
    }),
);

export const orgApprovalRepository: Provider<OrgApprovalRepository> = provider(
  'orgApprovalRepository',
  (ref) =>
    new OrgApprovalRepository({
      client: ref.get(restClient),
      currentMemberId: memberId(ref),
      contacts: ref.get(contactsRepository),
      badges: ref.get(meBadgesSource),
      reads: ref.get(steadyReads),
    }),
);

export const notifyPrefsRepository: Provider<NotifyPrefsRepository> = provider(
  'notifyPrefsRepository',
  (ref) => new NotifyPrefsRepository(ref.get(restClient)),
);
