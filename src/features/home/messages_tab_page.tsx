import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePageStack } from '../../motion/pages/page_context';
import { QuietPage } from '../../widgets/quiet_page';
import type { ChatListDensityBucket } from '../chat_list/chat_list_density_pref';
import { ChatListPage } from '../chat_list/chat_list_page';
import * as ChatListProviders from '../chat_list/chat_list_providers';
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
  return (
    <ChatListPage
      onOpenChat={(channelId, title) => shell.openChat({ channelId, title })}
      onSearch={() => void stack.push(MotionRoutes.push(() => <SearchPage />))}
      scrollToTopSignal={shell.scrollToTop.messages}
      padMode={pad}
      density={density}
      onCycleDensity={() => void densityPref.cycle(bucket)}
      onPickDensity={(picked) => void densityPref.set(bucket, picked)}
    />
  );
}

function SearchPage() {
  return <QuietPage title="搜索" line="搜索稍后开放" pushed />;
}
