import { useEffect, useEffectEvent, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ChatDetailController } from '../model/chat_detail_controller';
import type { ChatDetailProps } from '../open';
import { DirectChatDetail } from './direct_chat_detail';
import { GroupDetail } from './group_detail';

/** Who is in a chat, what can be set for it, and how to leave it. */
export function ChatDetailPage({ chat, onClose, onRemoved, ...actions }: ChatDetailProps) {
  const controller = useDetail(chat);
  const now = useValue(controller.vm);
  const head = useValue(controller.dmHead);
  const hasLeft = useValue(controller.hasLeft);
  const [leaving, setLeaving] = useState(false);
  const [last, setLast] = useState(now);
  if (now && now !== last) setLast(now);
  // A page that goes with its chat stays as it was.
  const vm = now ?? last;
  const wasRemoved = hasLeft && !leaving;
  const closeRemoved = useEffectEvent(onRemoved);
  useEffect(() => {
    if (wasRemoved) closeRemoved();
  }, [wasRemoved]);
  const close = onClose && (
    <KelvoGlassButton label="关闭" icon={<KelvoLineIcon kind="x" size={20} />} onClick={onClose} />
  );
  return (
    <ContactsNavScaffold grouped title={(vm?.isDm ? head?.name : vm?.name) ?? ''} trailing={close}>
      {vm && (
        <div inert={!now}>
          {vm.isDm ? (
            <DirectChatDetail {...actions} chat={chat} controller={controller} vm={vm} />
          ) : (
            <GroupDetail
              {...actions}
              chat={chat}
              controller={controller}
              vm={vm}
              leaving={leaving}
              onLeaving={setLeaving}
            />
          )}
        </div>
      )}
    </ContactsNavScaffold>
  );
}

function useDetail(chat: ChatDetailProps['chat']): ChatDetailController {
  const setup = {
    chat,
    channels: useProvider(DataProviders.channelRepository),
    members: useProvider(DataProviders.channelMemberDirectory),
    presence: useProvider(DataProviders.presenceRepository),
    contacts: useProvider(DataProviders.contactsRepository),
    client: useProvider(DataProviders.restClient),
    reads: useProvider(DataProviders.steadyReads),
  };
  return useOwned(() => new ChatDetailController(setup));
}
