import { useEffect } from 'react';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { OnDemand } from '../../widgets/on_demand';
import { chatPane } from '../chat/open';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { PadEmptyPane } from '../chat_list/pad_empty_pane';
import { SidePageView } from '../side_pane/side_page_view';
import { sidePane } from '../side_pane/side_pane';
import { KeptView } from './kept_view';

/**
 * What stands beside the tabs on a tablet: a page that a tab has opened there, else the open conversation. It waits
 * unseen while `hidden`.
 */
export function RightPane({ hidden, bannerShown }: { hidden: boolean; bannerShown: boolean }) {
  const chat = useValue(useProvider(ChatListProviders.controller).selected);
  const pane = useProvider(sidePane);
  const page = useValue(pane.page);
  useEffect(() => () => pane.close(), [pane]);
  return (
    <KeptView shown={!hidden}>
      {page ? (
        <SidePageView key={page.serial} page={page} />
      ) : chat ? (
        <OnDemand key={chat.channelId} of={chatPane} props={{ chat, bannerShown }} />
      ) : (
        <PadEmptyPane />
      )}
    </KeptView>
  );
}
