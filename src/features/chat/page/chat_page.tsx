import { type CSSProperties, useEffect, useState } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import * as PlatformProviders from '../../../data/platform_providers';
import { useMotionMute, useMotionReduce } from '../../../motion/motion_scope';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { type AppLifecycleState, inBackground } from '../../../platform/app_lifecycle';
import { DuoSafeArea } from '../../../widgets/duo/duo_safe_area';
import { useDuoTopBar, useTellTopBar } from '../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { QuietPage } from '../../../widgets/quiet_page';
import { ChatPageContext, type ChatProfileRequest } from '../chat_page_seam';
import { ChatComposer } from '../composer/chat_composer';
import { chatHandover } from '../model/chat_handover';
import { openChatView } from '../model/chat_view_providers';
import type { ChatPaneProps, ChatToOpen } from '../open';
import { ChatHeaderBar, headerNeeds } from './chat_header_bar';
import styles from './chat_page.module.css';
import { ConversationList, TopEdge } from './conversation_list';
import { OpenConversation } from './open_conversation';

/** The conversation as a page of its own. */
export function PushedChat(props: ChatToOpen) {
  const [chat] = useState(props);
  const { channelId } = chat;
  const stack = usePageStack();
  const page = usePage();
  const channels = useProvider(DataProviders.channelRepository);
  useEffect(
    () =>
      channels.hiddenChannels.listen((hiddenId) => {
        if (hiddenId !== channelId || !page) return;
        stack.popUntil(page);
        page.maybePop();
      }),
    [channels, channelId, stack, page],
  );
  return (
    <DuoSafeArea className={styles.pushed}>
      <ChatPage chat={chat} onBack={() => page?.maybePop()} />
    </DuoSafeArea>
  );
}

/** The conversation beside the list, on a tablet. */
export function ChatPane({ chat }: ChatPaneProps) {
  return <ChatPage chat={chat} />;
}

/** `chat` may ask for another message later, but not for another channel. */
function ChatPage({ chat: wish, onBack }: { chat: ChatToOpen; onBack?: () => void }) {
  const stack = usePageStack();
  const openLater = (title: string) =>
    void stack.push(
      MotionRoutes.push(() => <QuietPage title={title} line={`${title}稍后开放`} pushed />),
    );
  const conversation = useConversation(wish.channelId, () => openLater('个人资料'));
  const { chat } = conversation;
  useEffect(() => {
    void conversation.show(wish);
  }, [conversation, wish]);

  const { metrics } = useOverlayHost();
  const keyboard = useRead(metrics, () => metrics.value.keyboard);
  const reduce = useMotionReduce();
  const header = useValue(chat.header);
  const switchVm = useValue(chat.headerSwitch);
  const bar = useDuoTopBar(headerNeeds(header, onBack !== undefined));
  useTellTopBar(bar);
  const parts = useParts(onBack !== undefined);
  const measures = { '--bar-bottom': `${bar.contentTop}px`, '--keyboard': `${keyboard}px` };
  return (
    <ChatPageContext value={conversation}>
      <div className={styles.page} style={measures as CSSProperties}>
        <div className={styles.column} data-still={reduce || undefined}>
          {parts > 0 && <ConversationList conversation={conversation} />}
          <div ref={conversation.composerRow}>
            {parts > 1 && <ChatComposer ref={conversation.composer} chat={chat} />}
          </div>
        </div>
        <TopEdge scroll={conversation.scroll} height={bar.contentTop} />
        <DuoTopBarMotion layout={bar}>
          <ChatHeaderBar
            header={header}
            switchVm={switchVm}
            compact={bar.lifted && bar.crossesSystemCorner && bar.titleAvail < 108}
            onBack={onBack}
            onInfo={() => openLater('聊天信息')}
            onSearch={() => openLater('查找聊天记录')}
            onWork={() => openLater('工作状态')}
            onSwitch={() => openLater('切换会话')}
          />
        </DuoTopBarMotion>
      </div>
    </ChatPageContext>
  );
}

/**
 * How much of the page is built, from 0 to 2. One that slides in is not in sight yet: with a frame for each part,
 * neither the tap nor the movement waits for the whole.
 */
function useParts(slidesIn: boolean): number {
  const [parts, setParts] = useState(slidesIn ? 0 : 2);
  useEffect(() => {
    if (parts < 2) return afterFrame(() => setParts(parts + 1));
  }, [parts]);
  return parts;
}

function useConversation(
  channelId: string,
  openProfile: (profile: ChatProfileRequest) => void,
): OpenConversation {
  const open = useProvider(openChatView);
  const surroundings = {
    handover: useProvider(chatHandover),
    timing: useProvider(DataProviders.pageTiming),
    contacts: useProvider(DataProviders.contactsRepository),
    overlays: useOverlayHost(),
    openProfile,
  };
  const conversation = useOwned(
    () => new OpenConversation({ chat: open(channelId), ...surroundings }),
  );
  const { state: lifecycle } = useProvider(PlatformProviders.lifecycle);
  // What comes while another page or tab covers the conversation has not been read.
  const isCovered = useMotionMute();
  useEffect(() => {
    const tell = (state: AppLifecycleState) =>
      conversation.chat.setForeground(!isCovered && !inBackground(state));
    tell(lifecycle.value);
    return lifecycle.listen(tell);
  }, [conversation, lifecycle, isCovered]);
  return conversation;
}
