import * as FailText from '../../../core/fail_text';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useTapPlace } from '../../../motion/use_tap_place';
import { useReports } from '../../../widgets/overlays/use_reports';
import { sidePane } from '../../side_pane/side_pane';
import { useOpenChat } from '../../side_pane/use_open_chat';
import { contactsChatOpener } from './contacts_chat_opener';

/** Opens chats from a list of contacts: on phones over the page, on tablets beside the tabs. */
export function useContactChats() {
  const channels = useProvider(DataProviders.channelRepository);
  const opener = useProvider(contactsChatOpener);
  const openChat = useOpenChat();
  const noteTap = useTapPlace();
  const { page: beside } = useProvider(sidePane);
  const reports = useReports();

  const enter = (channelId: string, title: string) => {
    channels.clearMentioned(channelId);
    openChat({ channelId, title });
  };
  const openPeer = async (userId: string, title: string) => {
    const isInSight = noteTap();
    const { value: before } = beside;
    try {
      const channelId = await opener.find(userId);
      // Not over what the member has opened meanwhile.
      const isWanted = isInSight() && beside.value === before;
      if (channelId !== undefined && isWanted) enter(channelId, title);
    } catch (error) {
      reports.failed(FailText.wordsOf(error) ?? '发起私聊失败，请稍后重试');
    }
  };
  return { enter, openPeer: (userId: string, title: string) => void openPeer(userId, title) };
}

/** The chat with the contact is being opened, and it takes a while. */
export function useIsOpening(userId: string): boolean {
  const { opening } = useProvider(contactsChatOpener);
  return useRead(opening, (opening) => opening.value === userId);
}
