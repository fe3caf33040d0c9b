import { ValueNotifier } from '../core/notifier';
import { type Provider, type ProviderRef, provider } from '../core/providers';
import { FileUrls } from '../platform/file_urls';
import { defaultApiServer } from './api/api_server';
import { type KelvoRestClient, kelvoRestClient } from './api/kelvo_rest_client';
import { RestVerbs } from './api/rest_verbs';
import { AuthRepository, type StoredAuth } from './auth/auth_repository';
import { AuthStore } from './auth/auth_store';
import { ChannelMosaicDirectory } from './channels/channel_mosaic_directory';
import { ChannelRepository } from './channels/channel_repository';
import { ChannelWindow } from './channels/channel_window';
import { KnownMembers } from './channels/known_members';
import { UserCardCache } from './channels/user_card_cache';
import { SteadyReads } from './link/steady_reads';
import type { WsConnectionManager } from './link/ws_connection_manager';
import { AttachmentCache } from './media/attachment_cache';
import { AttachmentCacheDownloader } from './media/attachment_cache_downloader';
import { AttachmentCacheStore } from './media/attachment_cache_store';
import { AttachmentMediaGateway } from './media/attachment_media_gateway';
import { MediaTicketManager } from './media/media_ticket_manager';
import { PageTiming } from './page_timing';
import { MeBadgesSource } from './people/me_badges_source';
import { MyAgents } from './people/my_agents';
import { PresenceRepository } from './people/presence_repository';
import * as PlatformProviders from './platform_providers';
import { ProjectNews } from './projects/project_news';
import { HostPushGateway } from './push/push_gateway';
import { PushManager } from './push/push_manager';

/*
 * The long-lived objects that the first screen needs. Each is built on first use and lives as long as the container;
 * what one needs of another at build time it gets here, what it needs later it asks for in a callback.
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

/** For whatever reads again after a reconnect. */
export const steadyReads: Provider<SteadyReads> = provider('steadyReads', () => new SteadyReads());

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

/** The members whom rows and drafts name. */
export const knownMembers: Provider<KnownMembers> = provider(
  'knownMembers',
  () => new KnownMembers(),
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

export const projectNews: Provider<ProjectNews> = provider(
  'projectNews',
  (ref) =>
    new ProjectNews({
      client: ref.get(restClient),
      channels: ref.get(channelRepository),
      reads: ref.get(steadyReads),
    }),
);

export const presenceRepository: Provider<PresenceRepository> = provider(
  'presenceRepository',
  (ref) => new PresenceRepository(ref.get(restClient), ref.get(steadyReads)),
);

export const myAgents: Provider<MyAgents> = provider('myAgents', () => new MyAgents());

/** Names and pictures of whoever is shown. */
export const userCards: Provider<UserCardCache> = provider('userCards', (ref) => {
  const client = ref.get(restClient);
  return new UserCardCache((ids) => client.fetchUserCards(ids));
});

export const meBadgesSource: Provider<MeBadgesSource> = provider('meBadgesSource', (ref) => {
  const client = ref.get(restClient);
  return new MeBadgesSource(() => client.fetchMeBadges(), ref.get(steadyReads));
});

type LiveLink = Pick<WsConnectionManager, 'state'>;

/** The live link, once its code is there. */
export const liveLink: Provider<ValueNotifier<LiveLink | undefined>> = provider(
  'liveLink',
  () => new ValueNotifier<LiveLink | undefined>(undefined),
);

/** Asked for at each use: the member may be another one by then. */
export function memberId(ref: ProviderRef): () => string | undefined {
  return () => ref.get(authStore).value.memberId;
}

/** For what is built on demand: the stores of `sign_in_steps.ts` are emptied in their order. */
export function onSignOut(ref: ProviderRef, end: () => void): void {
  ref.onDispose(
    ref.get(authStore).listen((now, before) => {
      if (before.loggedIn && !now.loggedIn) end();
    }),
  );
}
