import { type ReactNode, useState } from 'react';
import { useValue } from '../../core/use_value';
import { QuietPage } from '../../widgets/quiet_page';
import type { ChatListDensityBucket } from '../chat_list/chat_list_density_pref';
import type { HomeShellController } from './home_shell_controller';
import { type HomeTab, homeTabs } from './home_tabs';
import { KeptView } from './kept_view';
import { MeTabPage } from './me_tab_page';
import { MessagesTabPage } from './messages_tab_page';
import styles from './tab_stack.module.css';

interface TabPageProps {
  shell: HomeShellController;
  pad: boolean;
  bucket: ChatListDensityBucket;
}

const pages: Readonly<Record<HomeTab, (props: TabPageProps) => ReactNode>> = {
  messages: (props) => <MessagesTabPage {...props} />,
  contacts: () => <QuietPage title="通讯录" line="联系人稍后就能在这里找到" />,
  project: () => <QuietPage title="项目" line="项目稍后就能在这里打开" />,
  me: ({ shell, pad }) => <MeTabPage scrollToTopSignal={shell.scrollToTop.me} pad={pad} />,
};

/** The pages of the tabs. Each comes into being when it is first visited, and then stays as it was left. */
export function TabStack(props: TabPageProps) {
  const current = useValue(props.shell.tab);
  const [visited, setVisited] = useState<readonly HomeTab[]>([current]);
  if (!visited.includes(current)) setVisited([...visited, current]);
  return homeTabs.map(
    (tab) =>
      visited.includes(tab) && (
        <KeptView key={tab} shown={tab === current}>
          {/* The list of conversations alone can be narrower. */}
          <div className={styles.page} data-fixed={(props.pad && tab !== 'messages') || undefined}>
            {pages[tab](props)}
          </div>
        </KeptView>
      ),
  );
}
