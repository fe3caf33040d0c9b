/*
 * Puts a conversation together as a page, either pushed onto the page stack or standing as a pane
 * beside the list. Both wrap `ChatPage`, which owns one `OpenConversation`, passes it to the hooks
 * that open details, search, work and sessions, and shares it below through props and
 * `ChatPageContext`. The heights of bar and keyboard reach the styles as CSS variables. Whether
 * `onBack` is given tells the two uses apart: without it there is no back button, the messages are
 * built at once and the focus may move to the composer.
 */
import { type CSSProperties, useEffect, useState } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useToday } from '../../../core/use_today';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import * as PlatformProviders from '../../../data/platform_providers';
import { useMotionReduce, useMuted } from '../../../motion/motion_scope';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { inBackground } from '../../../platform/app_lifecycle';
import { DuoSafeArea } from '../../../widgets/duo/duo_safe_area';
import { useDuoTopBar, useTellTopBar } from '../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { BannerRoomContext } from '../../../widgets/pages/contacts_nav_scaffold';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { ChatPageContext, type ChatProfileRequest } from '../chat_page_seam';
import { ChatComposer } from '../composer/chat_composer';
import { draftExtras } from '../composer/draft_extras';
import { ChatDecisionEntry } from '../decisions/chat_decision_entry';
import { OpenDecisionsContext, useChatDecisions } from '../decisions/use_chat_decisions';
import { chatHandover } from '../model/chat_handover';
import { openChatView } from '../model/chat_view_providers';
import type { ChatPaneProps, ChatToOpen } from '../open';
import { useChatSwitch } from '../sessions/use_chat_switch';
import { ChatHeaderBar, headerNeeds } from './chat_header_bar';
import styles from './chat_page.module.css';
import { ConversationList, TopEdge } from './conversation_list';
import { HeardNews } from './heard_news';
import { OpenConversation } from './open_conversation';
import { useChatDetail } from './use_chat_detail';
import { useChatSearch } from './use_chat_search';
import { useChatWork } from './use_chat_work';
import { useMemberProfile } from './use_member_profile';

/** The conversation as a page of its own. */
export function PushedChat({ chat }: { chat: ChatToOpen }) {
  const { channelId } = chat;
  const stack = usePageStack();
  const page = usePage();
  const channels = useProvider(DataProviders.channelRepository);
  useEffect(
    () =>
      channels.hiddenChannels.listen((hiddenId) => {
        // Another channel that gets hidden does not concern this page, and outside a page there is
        // nothing to close.
        if (hiddenId !== channelId || !page) return;
        // Back to this page first, and then away from it: other pages may lie on top when the
        // channel is hidden.
        stack.popUntil(page);
        page.maybePop();
      }),
    [channels, channelId, stack, page],
  );
  // The state lives here because the banner stands beside `ChatPage`, not in it. Its setter goes
  // down through `BannerRoomContext`, and the value reaches the decision entry as `crowded`.
  const [bannerShown, setBannerShown] = useState(false);
  return (
    <DuoSafeArea className={styles.pushed}>
      <ChatPage chat={chat} bannerShown={bannerShown} onBack={() => page?.maybePop()} />
      <BannerRoomContext value={setBannerShown}>
        <PageBanner />
      </BannerRoomContext>
    </DuoSafeArea>
  );
}

/** The conversation beside the list, on a tablet. */
export function ChatPane({ chat, bannerShown }: ChatPaneProps) {
  return <ChatPage chat={chat} bannerShown={bannerShown} />;
}

/** `chat` may ask for another message later, but not for another channel. */
function ChatPage({
  chat: wish,
  bannerShown = false,
  onBack,
}: {
  chat: ChatToOpen;
  bannerShown?: boolean;
  onBack?: () => void;
}) {
  // The effects inside `useConversation` are declared before the one that calls `show`, and React
  // runs a component's effects in that order. On mount, `enter`, the foreground state and the day
  // therefore reach the conversation before the first wish does.
  const conversation = useConversation(wish.channelId, useMemberProfile(wish.channelId));
  const { chat } = conversation;
  const decisions = useChatDecisions(conversation);
  const openDetail = useChatDetail(conversation);
  const openSearch = useChatSearch(conversation);
  const openWork = useChatWork(conversation);
  const openSwitch = useChatSwitch(conversation);
  // `wish` is compared by identity: a new object is shown again even if it says the same, while a
  // render with the same object does nothing.
  useEffect(() => {
    void conversation.show(wish);
  }, [conversation, wish]);
  useFocusAfterKey(conversation, onBack === undefined);

  const { metrics } = useOverlayHost();
  const keyboard = useRead(metrics, (metrics) => metrics.value.keyboard);
  const reduce = useMotionReduce();
  const header = useValue(chat.header);
  const switchVm = useValue(chat.headerSwitch);
  // This layout, made from what the header needs, is the one source for the bar's place,
  // `--bar-bottom`, the height of the top edge and the decision entry. Taking a height from
  // elsewhere for one of them would let them drift apart.
  const bar = useDuoTopBar(headerNeeds(header, onBack !== undefined));
  useTellTopBar(bar);
  const hasList = useAfterFirstFrame(onBack !== undefined);
  // React writes custom properties as they are and adds no unit, so the `px` has to be here. The
  // cast is needed because the style type does not know these names.
  const measures = { '--bar-bottom': `${bar.contentTop}px`, '--keyboard': `${keyboard}px` };
  // The bar is compact only if it is lifted, crosses the system's corner and has less than 108 for
  // the title: at 107 the agent's tag is small, at 108 it is regular again.
  return (
    <ChatPageContext value={conversation}>
      <div className={styles.page} style={measures as CSSProperties}>
        <div className={styles.column} data-still={reduce || undefined}>
          {hasList && (
            <OpenDecisionsContext value={decisions.open}>
              <ConversationList conversation={conversation} />
            </OpenDecisionsContext>
          )}
          <div ref={conversation.composerRow} className={styles.composer}>
            <ChatComposer ref={conversation.setComposer} chat={chat} />
          </div>
        </div>
        <TopEdge scroll={conversation.scroll} height={bar.contentTop} />
        <DuoTopBarMotion layout={bar}>
          <ChatHeaderBar
            header={header}
            switchVm={switchVm}
            compact={bar.lifted && bar.crossesSystemCorner && bar.titleAvail < 108}
            onBack={onBack}
            onInfo={openDetail}
            onSearch={openSearch}
            onWork={openWork}
            onSwitch={openSwitch}
          />
        </DuoTopBarMotion>
        <ChatDecisionEntry decisions={decisions} bar={bar} crowded={bannerShown} />
        <HeardNews chat={chat} />
      </div>
    </ChatPageContext>
  );
}

/** Beside the list, the focus stays there after a tap. Whoever opens a conversation with a key goes on to write. */
function useFocusAfterKey({ composer }: OpenConversation, isPane: boolean): void {
  useEffect(() => {
    // The button that opened the conversation still has the focus at this point. `:focus-visible`
    // tells a key from a tap on it; when nothing matches, the focus is left where it is.
    const isByKey = document.activeElement?.matches('button:focus-visible');
    // React attaches refs before it runs effects, so a composer mounted in the same pass can
    // already be set here. If it is not, the focus stays put.
    if (isPane && isByKey) composer.value?.focus();
  }, [composer, isPane]);
}

/**
 * Whether the messages are built. On a page that slides in they come with the frame after the first, in which next to
 * nothing of it is in sight: neither the tap nor the movement waits for them.
 */
function useAfterFirstFrame(slidesIn: boolean): boolean {
  // A pane starts out as over and has its messages in the first render. The argument counts at
  // mount only, as the initial value of the state.
  const [isOver, setOver] = useState(!slidesIn);
  useEffect(() => {
    // What `afterFrame` returns becomes the cleanup of the effect. Once `isOver` is true, nothing
    // more is scheduled.
    if (!isOver) return afterFrame(() => setOver(true));
  }, [isOver]);
  return isOver;
}

function useConversation(
  channelId: string,
  openProfile: (profile: ChatProfileRequest) => void,
): OpenConversation {
  const open = useProvider(openChatView);
  // Hooks may not be called inside the callback given to `useOwned`, so what the conversation
  // needs is gathered here, during the render.
  const surroundings = {
    handover: useProvider(chatHandover),
    extras: useProvider(draftExtras),
    timing: useProvider(DataProviders.pageTiming),
    contacts: useProvider(DataProviders.contactsRepository),
    overlays: useOverlayHost(),
    openProfile,
  };
  // `open` is called inside the callback, so a chat is opened along with its conversation and not
  // by a mere render.
  const conversation = useOwned(
    () => new OpenConversation({ chat: open(channelId), ...surroundings }),
  );
  // Whatever `enter` returns serves React as the cleanup, so entering and leaving stay paired for
  // one conversation.
  useEffect(() => conversation.enter(), [conversation]);
  const { state: lifecycle } = useProvider(PlatformProviders.lifecycle);
  // What comes while another page or tab covers the conversation has not been read.
  const covered = useMuted();
  useEffect(() => {
    // Both conditions are read afresh whichever of them changed. A conversation is in the
    // foreground when it is neither covered nor in an app that is in the background; one of the
    // two is enough to make it false.
    const tell = () =>
      conversation.chat.setForeground(!covered.value && !inBackground(lifecycle.value));
    // Tells how things stand on mount, without waiting for a change.
    tell();
    const stops = [lifecycle.listen(tell), covered.listen(tell)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [conversation, lifecycle, covered]);
  // The day is a dependency of the effect, so a page left open past midnight passes on the new one
  // as soon as `useToday` gives it.
  const today = useToday();
  useEffect(() => conversation.chat.setToday(today), [conversation, today]);
  return conversation;
}
