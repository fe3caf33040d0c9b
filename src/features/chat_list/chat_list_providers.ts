import { type Provider, provider } from '../../core/providers';
import * as PlatformProviders from '../../data/platform_providers';
import * as StartProviders from '../../data/start_providers';
import * as MotionTokens from '../../motion/motion_tokens';
import { ChatListController } from './chat_list_controller';
import { ChatListDensityPref, type ChatListDensityState } from './chat_list_density_pref';
import { Pacer } from './model/pacer';

/** The app's one conversation list. */
export const controller: Provider<ChatListController> = provider('chatListController', (ref) => {
  const auth = ref.get(StartProviders.authStore);
  // While messages pour in, the rows have time to glide to their places before the order changes again.
  const pacer = new Pacer(() => (controller.keys.value.length > 0 ? MotionTokens.base : 0));
  const controller: ChatListController = new ChatListController({
    channels: ref.get(StartProviders.channelRepository),
    myAgents: ref.get(StartProviders.myAgents),
    presence: ref.get(StartProviders.presenceRepository),
    client: ref.get(StartProviders.restClient),
    cards: ref.get(StartProviders.userCards),
    members: ref.get(StartProviders.knownMembers),
    mosaics: ref.get(StartProviders.channelMosaicDirectory),
    myId: () => auth.value.memberId,
    myProfile: () => {
      const { name, account, avatar } = auth.value;
      return { name: name || account || '', avatar, isAgent: false };
    },
    schedule: (rebuild) => pacer.run(rebuild),
  });
  ref.onDispose(() => pacer.dispose());
  ref.onDispose(() => controller.dispose());
  ref.onDispose(
    auth.listen((now, before) => {
      // The member's own name and picture can show in any row.
      const fields = ['name', 'account', 'avatar'] as const;
      if (fields.some((field) => now[field] !== before[field])) controller.markAll();
    }),
  );
  return controller;
});

/** The densities found on the device; start-up gives them, so that the first frame is right. */
export const densityBootstrap: Provider<ChatListDensityState | undefined> = provider(
  'chatListDensityBootstrap',
  () => undefined,
);

export const densityPref: Provider<ChatListDensityPref> = provider(
  'chatListDensityPref',
  (ref) => new ChatListDensityPref(ref.get(PlatformProviders.storage), ref.get(densityBootstrap)),
);
