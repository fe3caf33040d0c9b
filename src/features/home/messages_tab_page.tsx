/*
 * Connects the conversation list to the shell, the search and the stored density. Opened
 * conversations go to `shell.openChat`, which decides between page and pane. Density changes are
 * written to the preference for this `bucket` and come back through `useValue`.
 */
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { usePageStack } from '../../motion/pages/page_context';
import type { ChatListDensityBucket } from '../chat_list/chat_list_density_pref';
import { ChatListPage } from '../chat_list/chat_list_page';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { openSearch } from '../search/open';
import { searchPane } from '../side_pane/search_pane';
import type { HomeShellController } from './home_shell_controller';

/** The conversations. On a tablet, `bucket` says which of the two densities the window takes. */
export function MessagesTabPage({
  shell,
  pad,
  bucket,
}: {
  shell: HomeShellController;
  pad: boolean;
  bucket: ChatListDensityBucket;
}) {
  const stack = usePageStack();
  const densityPref = useProvider(ChatListProviders.densityPref);
  const density = useValue(densityPref)[bucket];
  const pane = useProvider(searchPane);
  const search = () => {
    if (pad) {
      pane.openGlobal();
      return;
    }
    // `onOpen` reads `page`, so it must not run before `openSearch` has returned.
    const page = openSearch(stack, {
      onOpen: (hit) => {
        shell.openChat(hit);
        page.pop();
      },
    });
  };
  // A row's `failedId` becomes the message to show first. Without one it is undefined, and the
  // conversation opens with no place asked for. The list gets the pane's query on a tablet alone,
  // where the search stands beside it.
  return (
    <ChatListPage
      onOpenChat={({ channelId, title, failedId: locateMessageId }) =>
        shell.openChat({ channelId, title, locateMessageId })
      }
      onSearch={search}
      searchQuery={pad ? pane.query : undefined}
      scrollToTopSignal={shell.scrollToTop.messages}
      padMode={pad}
      density={density}
      onCycleDensity={() => void densityPref.cycle(bucket)}
      onPickDensity={(picked) => void densityPref.set(bucket, picked)}
    />
  );
}
