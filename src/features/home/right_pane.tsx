import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { OnDemand } from '../../widgets/on_demand';
import { chatPane } from '../chat/open';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { PadEmptyPane } from '../chat_list/pad_empty_pane';
import { KeptView } from './kept_view';

/** What stands beside the tabs on a tablet: the open conversation. It waits unseen while `hidden`. */
export function RightPane({ hidden, bannerShown }: { hidden: boolean; bannerShown: boolean }) {
  const chat = useValue(useProvider(ChatListProviders.controller).selected);
  return (
    <KeptView shown={!hidden}>
      {chat ? (
        <OnDemand key={chat.channelId} of={chatPane} props={{ chat, bannerShown }} />
      ) : (
        <PadEmptyPane />
      )}
    </KeptView>
  );
}
