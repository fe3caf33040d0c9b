/*
 * Renders the pages of the home tabs and keeps the visited ones mounted, so switching tabs hides a
 * page instead of destroying it. The shell's tab value passes through useUnhurried into `current`,
 * which decides both which page is added and which is shown. Each entry of `pages` picks from the
 * shared props what its tab needs, such as its own scroll-to-top signal.
 */
import { type ReactNode, useState } from 'react';
import { useUnhurried } from '../../core/use_unhurried';
import { useValue } from '../../core/use_value';
import { OnDemand } from '../../widgets/on_demand';
import type { ChatListDensityBucket } from '../chat_list/chat_list_density_pref';
import { contactsTab } from '../contacts/open';
import { meTab } from '../me/open';
import { projectsTab } from '../project/open';
import type { HomeShellController } from './home_shell_controller';
import { type HomeTab, homeTabs } from './home_tabs';
import { KeptView } from './kept_view';
import { MessagesTabPage } from './messages_tab_page';
import styles from './tab_stack.module.css';

interface TabPageProps {
  shell: HomeShellController;
  pad: boolean;
  bucket: ChatListDensityBucket;
}

const pages: Readonly<Record<HomeTab, (props: TabPageProps) => ReactNode>> = {
  messages: (props) => <MessagesTabPage {...props} />,
  contacts: ({ shell }) => (
    <OnDemand of={contactsTab} props={{ scrollToTopSignal: shell.scrollToTop.contacts }} />
  ),
  project: ({ shell, pad }) => (
    <OnDemand of={projectsTab} props={{ scrollToTopSignal: shell.scrollToTop.project, pad }} />
  ),
  me: ({ shell, pad }) => (
    <OnDemand of={meTab} props={{ scrollToTopSignal: shell.scrollToTop.me, pad }} />
  ),
};

/** The pages of the tabs. Each comes into being when it is first visited, and then stays as it was left. */
export function TabStack(props: TabPageProps) {
  const current = useUnhurried(useValue(props.shell.tab));
  const [visited, setVisited] = useState<readonly HomeTab[]>([current]);
  // Set during render, so React renders again with the new tab before anything is committed. The
  // includes check ends that loop. The order of visits doesn't matter: homeTabs fixes the order on
  // the page, and an unvisited tab yields false, which renders nothing.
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
