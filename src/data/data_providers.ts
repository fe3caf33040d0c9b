import { type Provider, type ProviderRef, provider } from '../core/providers';
import { FileUrls } from '../platform/file_urls';
import { BrowserImagePicker } from '../platform/image_picker';
import { imageSizeOf } from '../platform/image_size';
import { BrowserVoiceRecorder } from '../platform/voice_recorder';
import { defaultApiServer } from './api/api_server';
import { type KelvoRestClient, kelvoRestClient } from './api/kelvo_rest_client';
import { RestVerbs } from './api/rest_verbs';
import { AuthRepository, type StoredAuth } from './auth/auth_repository';
import { AuthStore } from './auth/auth_store';
import { ChannelMemberDirectory } from './channels/channel_member_directory';
import { ChannelMosaicDirectory } from './channels/channel_mosaic_directory';
import { ChannelRepository } from './channels/channel_repository';
import { ChannelWindow } from './channels/channel_window';
import { DecisionStore } from './channels/decision_store';
import { ResyncCoordinator } from './link/resync_coordinator';
import { SessionGovernor } from './link/session_governor';
import { SteadyReads } from './link/steady_reads';
import { WorkObserver } from './link/work_observer';
import { WsConnectionManager } from './link/ws_connection_manager';
import { AttachmentCache } from './media/attachment_cache';
import { AttachmentCacheDownloader } from './media/attachment_cache_downloader';
import { AttachmentCacheStore } from './media/attachment_cache_store';
import { AttachmentMediaGateway } from './media/attachment_media_gateway';
import { MediaCaptureGateway } from './media/media_capture_gateway';
import { MediaTicketManager } from './media/media_ticket_manager';
import { ChatSessionStore } from './messages/chat_session_store';
import { MessageRepository } from './messages/message_repository';
import { ReadMarker } from './messages/read_marker';
import { SendQueue } from './messages/send_queue';
import { PageTiming } from './page_timing';
import { ContactsRepository } from './people/contacts_repository';
import { FriendSocialRepository } from './people/friend_social_repository';
import { MeBadgesSource } from './people/me_badges_source';
import { MyAgents } from './people/my_agents';
import * as MyAgentsLoader from './people/my_agents_loader';
import { NotifyPrefsRepository } from './people/notify_prefs_repository';
import { OrgApprovalRepository } from './people/org_approval_repository';
import { PresenceRepository } from './people/presence_repository';
import * as PlatformProviders from './platform_providers';
import { MissionCardCounts } from './projects/mission_card_counts';
import { ProjectNews } from './projects/project_news';
import { HostPushGateway } from './push/push_gateway';
import { PushManager } from './push/push_manager';

/*
 * The app's long-lived objects. Each is built on first use and lives as long as the container; what one
 * needs of another at build time it gets here, what it needs later it asks for in a callback.
 */

/** The login found on the device; start-up gives it. */
export const authBootstrap: Provider<StoredAuth | undefined> = provider('authBootstrap', () => {
  throw new Error('authBootstrap 须在 main 引导期 override');
});

export const apiServer: Provider<string> = provider('apiServer', defaultApiServer);

export const authStore: Provider<AuthStore> = provider(
  'authStore',
  (ref) =>
    new AuthStore({
      stored: ref.get(authBootstrap),
      repository: new AuthRepository(ref.get(PlatformProviders.storage), ref.get(restClient)),
      registrationId: () => ref.get(pushManager).registrationId,
    }),
);

export const restClient: Provider<KelvoRestClient> = provider('restClient', (ref) =>
  kelvoRestClient(
    new RestVerbs({
      server: ref.get(apiServer),
      readToken: () => ref.get(authStore).value.token,
      onUnauthorized: () => ref.get(authStore).forceLogout(),
    }),
  ),
);

export const sessionGovernor: Provider<SessionGovernor> = provider(
  'sessionGovernor',
  (ref) => new SessionGovernor((channelId) => ref.get(chatSessionStore).scopeOf(channelId)),
);

export const workObserver: Provider<WorkObserver> = provider(
  'workObserver',
  () => new WorkObserver(),
);

/** For whatever reads again after a reconnect. */
export const steadyReads: Provider<SteadyReads> = provider('steadyReads', () => new SteadyReads());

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
      presence: ref.get(presenceRepository),
      friends: ref.get(friendSocialRepository),
      orgApprovals: ref.get(orgApprovalRepository),
      projects: ref.get(projectNews),
      loadMyAgents: async (isStale) => {
        await MyAgentsLoader.refresh({ client, myAgents: agents, isStale });
        if (!isStale()) ref.get(contactsRepository).refreshAgents();
      },
      refreshMediaTicket: () => ref.get(mediaTicketManager).refreshNow(),
      retryAttachments: () => ref.get(attachmentCache).retryOnReconnect(),
    });
    resync.onReconnected = (openChannelId) => {
      ref.get(decisionStore).onReconnected(openChannelId);
    };
    return resync;
  },
);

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
        history: ref.get(messageRepository).history,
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
        onUserUpdated: (user) => auth.applyUserUpdated(user),
      },
      onIdentifyRejected: () => auth.forceLogout(),
    });
    governor.sendFrame = manager.sendJson;
    observer.sendFrame = manager.sendJson;
    ref.get(pushManager).attachRegistrationIdListener((id) => manager.updateRegistrationId(id));
    for (const follower of [observer, ref.get(steadyReads)]) {
      ref.onDispose(manager.state.listen((state) => follower.handleConnectionState(state)));
    }
    ref.onDispose(() => manager.dispose());
    return manager;
  },
);

export const pushManager: Provider<PushManager> = provider('pushManager', (ref) => {
  const push = new PushManager({
    gateway: new HostPushGateway(ref.get(PlatformProviders.host)),
    lifecycle: ref.get(PlatformProviders.lifecycle),
    currentMemberId: memberId(ref),
    reportDevice: (registrationId, platform) =>
      ref.get(restClient).registerPushDevice(registrationId, platform),
    unread: ref.get(channelRepository),
  });
  ref.onDispose(() => push.dispose());
  return push;
});

export const pageTiming: Provider<PageTiming> = provider('pageTiming', (ref) => {
  const timing = new PageTiming({
    post: (batch) => ref.get(restClient).postPageTiming(batch),
    startedSignedIn: ref.get(authBootstrap) !== undefined,
    lifecycle: ref.get(PlatformProviders.lifecycle).state,
  });
  ref.onDispose(() => timing.dispose());
  return timing;
});

export const channelRepository: Provider<ChannelRepository> = provider(
  'channelRepository',
  (ref) => new ChannelRepository(memberId(ref)),
);

export const messageRepository: Provider<MessageRepository> = provider(
  'messageRepository',
  (ref) => {
    const channels = ref.get(channelRepository);
    const messages = new MessageRepository(channels, ref.get(restClient));
    channels.onRowRemoved = (channelId) => messages.history.exitWindow(channelId);
    return messages;
  },
);

export const channelWindow: Provider<ChannelWindow> = provider(
  'channelWindow',
  (ref) =>
    new ChannelWindow({
      client: ref.get(restClient),
      reads: ref.get(steadyReads),
      repository: ref.get(channelRepository),
      myAgents: ref.get(myAgents),
      currentMemberId: memberId(ref),
    }),
);

export const chatSessionStore: Provider<ChatSessionStore> = provider('chatSessionStore', (ref) => {
  const messages = ref.get(messageRepository);
  const sessions = new ChatSessionStore({
    memberId: memberId(ref),
    calls: ref.get(restClient),
    channels: ref.get(channelRepository),
    myAgents: ref.get(myAgents),
    messages: messages.history,
    presence: ref.get(presenceRepository),
    contacts: ref.get(contactsRepository),
  });
  messages.attachSessionHooks(sessions);
  return sessions;
});

export const sendQueue: Provider<SendQueue> = provider('sendQueue', (ref) => {
  const auth = ref.get(authStore);
  const manager = ref.get(wsConnectionManager);
  const queue = new SendQueue({
    memberId: memberId(ref),
    memberName: () => auth.value.name || auth.value.account || '',
    messages: ref.get(messageRepository),
    sendFrame: manager.sendJson,
    suspectHalfOpen: () => manager.suspectHalfOpen(),
    upload: ({ file, name }) =>
      ref.get(restClient).uploadFile({ file, name, userId: auth.value.memberId ?? '' }),
    warm: (url, name) => ref.get(attachmentCache).warmUploaded(url, name),
  });
  ref.onDispose(
    auth.listen(({ loggedIn }) => {
      if (!loggedIn) queue.clearOnLogout();
    }),
  );
  return queue;
});

export const readMarker: Provider<ReadMarker> = provider(
  'readMarker',
  (ref) => new ReadMarker(ref.get(channelRepository), ref.get(wsConnectionManager).sendJson),
);

export const decisionStore: Provider<DecisionStore> = provider(
  'decisionStore',
  (ref) =>
    new DecisionStore({
      client: ref.get(restClient),
      channels: ref.get(channelRepository),
      send: (answer) => ref.get(sendQueue).sendDecisionAnswer(answer),
    }),
);

export const channelMemberDirectory: Provider<ChannelMemberDirectory> = provider(
  'channelMemberDirectory',
  (ref) =>
    new ChannelMemberDirectory({
      client: ref.get(restClient),
      currentMemberId: memberId(ref),
    }),
);

export const channelMosaicDirectory: Provider<ChannelMosaicDirectory> = provider(
  'channelMosaicDirectory',
  (ref) => new ChannelMosaicDirectory(ref.get(restClient)),
);

export const mediaTicketManager: Provider<MediaTicketManager> = provider(
  'mediaTicketManager',
  (ref) => {
    const tickets = new MediaTicketManager({
      server: ref.get(apiServer),
      lifecycle: ref.get(PlatformProviders.lifecycle),
      fetchTicket: () => ref.get(restClient).fetchMediaTicket(),
    });
    ref.onDispose(() => tickets.stop());
    return tickets;
  },
);

export const attachmentCache: Provider<AttachmentCache> = provider('attachmentCache', (ref) => {
  const files = ref.get(PlatformProviders.files);
  const tickets = ref.get(mediaTicketManager);
  const store = new AttachmentCacheStore(files);
  const downloader = new AttachmentCacheDownloader({ store, files, tickets });
  const cache = new AttachmentCache({
    store,
    downloader,
    tickets,
    urls: new FileUrls(files),
    gateway: new AttachmentMediaGateway(files, ref.get(PlatformProviders.fileHandover)),
    // Writing files takes the processor from the page that is just opening with these pictures.
    autoFetchDelay: 3000,
  });
  ref.onDispose(() => downloader.dispose());
  ref.onDispose(() => cache.dispose());
  return cache;
});

export const mediaCaptureGateway: Provider<MediaCaptureGateway> = provider(
  'mediaCaptureGateway',
  () =>
    new MediaCaptureGateway({
      picker: new BrowserImagePicker(),
      imageSizeOf,
      createRecorder: () => new BrowserVoiceRecorder(),
    }),
);

export const missionCardCounts: Provider<MissionCardCounts> = provider(
  'missionCardCounts',
  (ref) => {
    const client = ref.get(restClient);
    const counts = new MissionCardCounts((missionId) => client.fetchMissionCounts(missionId));
    ref.onDispose(() => counts.dispose());
    return counts;
  },
);

export const projectNews: Provider<ProjectNews> = provider(
  'projectNews',
  (ref) => new ProjectNews({ client: ref.get(restClient), channels: ref.get(channelRepository) }),
);

export const presenceRepository: Provider<PresenceRepository> = provider(
  'presenceRepository',
  (ref) => new PresenceRepository(ref.get(restClient)),
);

export const myAgents: Provider<MyAgents> = provider('myAgents', () => new MyAgents());

export const contactsRepository: Provider<ContactsRepository> = provider(
  'contactsRepository',
  (ref) => {
    const channels = ref.get(channelRepository);
    const agents = ref.get(myAgents);
    return new ContactsRepository({
      client: ref.get(restClient),
      currentMemberId: memberId(ref),
      knownAgents: () => agents.page,
      onRemark: (userId, remark) => channels.applyRemarkLocal(userId, remark),
    });
  },
);

export const friendSocialRepository: Provider<FriendSocialRepository> = provider(
  'friendSocialRepository',
  (ref) =>
    new FriendSocialRepository({
      client: ref.get(restClient),
      currentMemberId: memberId(ref),
      contacts: ref.get(contactsRepository),
      badges: ref.get(meBadgesSource),
      orgApprovals: ref.get(orgApprovalRepository),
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
    }),
);

export const meBadgesSource: Provider<MeBadgesSource> = provider('meBadgesSource', (ref) => {
  const client = ref.get(restClient);
  return new MeBadgesSource(() => client.fetchMeBadges());
});

export const notifyPrefsRepository: Provider<NotifyPrefsRepository> = provider(
  'notifyPrefsRepository',
  (ref) => new NotifyPrefsRepository(ref.get(restClient)),
);

/** Asked for at each use: the member may be another one by then. */
function memberId(ref: ProviderRef): () => string | undefined {
  return () => ref.get(authStore).value.memberId;
}
