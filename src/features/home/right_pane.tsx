/*
 * Chooses what the tablet's right side shows. A page from the side pane goes before the selected
 * conversation, and an empty pane stands in when there is neither. A search lies over that choice
 * rather than replacing it, so what is beneath stays mounted. A hit goes back through
 * `shell.openChat`.
 */
import { useContext, useEffect } from 'react';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { DuoTopBarHost } from '../../widgets/duo/duo_top_bar';
import { OnDemand } from '../../widgets/on_demand';
import { chatPane } from '../chat/open';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { PadEmptyPane } from '../chat_list/pad_empty_pane';
import { chatSearch } from '../search/open';
import { searchPane } from '../side_pane/search_pane';
import { SidePageView } from '../side_pane/side_page_view';
import { sidePane } from '../side_pane/side_pane';
import type { HomeShellController } from './home_shell_controller';
import { KeptView } from './kept_view';

/**
 * What stands beside the tabs on a tablet: the search or a page that a tab has opened there, else the open
 * conversation. It waits unseen while `hidden`.
 */
export function RightPane({
  shell,
  hidden,
  bannerShown,
}: {
  shell: HomeShellController;
  hidden: boolean;
  bannerShown: boolean;
}) {
  const chat = useValue(useProvider(ChatListProviders.controller).selected);
  const pane = useProvider(sidePane);
  const page = useValue(pane.page);
  // The effect does nothing but clean up: the side page is folded when this pane unmounts, as when
  // the window becomes a phone. The search below is closed in the same way.
  useEffect(() => () => pane.fold(), [pane]);
  const search = useProvider(searchPane);
  const request = useValue(search.request);
  useEffect(() => () => search.close(), [search]);
  const topBar = useContext(DuoTopBarHost);
  // While a search is open, the view beneath gets no top bar host, so the two don't compete for
  // one bar. Keys decide what is rebuilt: another channel mounts a new conversation, while a new
  // message to find in the same channel changes just the props.
  return (
    <KeptView shown={!hidden}>
      {/* Whoever leaves the search finds the conversation as it was. */}
      <DuoTopBarHost value={request ? undefined : topBar}>
        <KeptView shown={!request}>
          {page ? (
            <SidePageView key={page.serial} page={page} />
          ) : chat ? (
            <OnDemand key={chat.channelId} of={chatPane} props={{ chat, bannerShown }} />
          ) : (
            <PadEmptyPane />
          )}
        </KeptView>
      </DuoTopBarHost>
      {request && (
        <OnDemand
          key={`search-${request.channelId ?? 'global'}`}
          of={chatSearch}
          props={{
            scopeChannelId: request.channelId,
            inPane: true,
            onClose: () => search.close(),
            onOpen: (hit) => shell.openChat(hit),
            onQueryChanged: (query) => {
              search.query.value = query;
            },
          }}
        />
      )}
    </KeptView>
  );
}
