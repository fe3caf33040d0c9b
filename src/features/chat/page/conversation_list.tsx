/*
 * Shows the messages of a conversation, what floats over them and what stands in their place when
 * there are none. `ConversationList` keeps `MessageList` mounted even when it is empty and lays
 * `NoMessages` over the frame, which picks a spinner, a failed row or the guide. `hasWaited` links
 * the two, so that messages that took a while do not just pop up. `TopEdge` is separate and
 * follows the same scroll state.
 */
import { useEffect, useState } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import edge from '../../../motion/scroll_edge_fade.module.css';
import { StaleDim } from '../../../motion/stale_dim';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { ChatRecordOverlay } from '../media/chat_record_overlay';
import type { ChatViewController } from '../model/chat_view_controller';
import { ChatEmptyGuide } from './chat_empty_guide';
import styles from './conversation_list.module.css';
import { ListFloater } from './list_floater';
import type { ListScroll } from './list_scroll';
import { MessageList } from './message_list';
import type { OpenConversation } from './open_conversation';
import { HistoryStatus } from './top_row';

/** The list of messages and what floats over it. */
export function ConversationList({ conversation }: { conversation: OpenConversation }) {
  const { chat, scroll, locator } = conversation;
  const inWindow = useValue(chat.inWindow);
  const isEmpty = useRead(chat.keys, () => chat.keys.value.length === 0);
  // Set when the spinner's grace is over, and not set back while this is mounted. It hides the
  // list only together with `isEmpty`, so the first message to arrive ends the hiding.
  const [hasWaited, setHasWaited] = useState(false);
  // Until the composer is set, a tapped suggestion does nothing and there is no record overlay.
  const composer = useValue(conversation.composer);
  const unread = useValue(scroll.unreadBelow);
  const isLocating = useValue(locator.loading);
  const isOutdated = useValue(chat.history.outdated);
  // With 0 unread there is no label and the floater becomes inert; with 3 it reads "3 条新消息". While
  // `inWindow` is true its own label wins, whatever the count.
  const news = unread > 0 ? `${unread} 条新消息` : undefined;
  return (
    <div className={styles.frame}>
      <StaleDim stale={isLocating || isOutdated} className={styles.list}>
        <MessageList
          chat={chat}
          scroll={scroll}
          wanted={useValue(locator.wanted)}
          // What was waited for fades in.
          hidden={useValue(locator.hidden) || (isEmpty && hasWaited)}
        />
      </StaleDim>
      {isEmpty && (
        <NoMessages
          chat={chat}
          onWait={() => setHasWaited(true)}
          onPrompt={(text) => composer?.addText(text)}
        />
      )}
      <ListFloater
        label={inWindow ? '回到最新' : news}
        emphasis={!inWindow}
        onClick={() => conversation.showNewest()}
      />
      {composer && <ChatRecordOverlay recording={composer.recording} />}
    </div>
  );
}

/** In place of the messages: while they are on their way, when they could not be had, or when there are none. */
function NoMessages({
  chat,
  onWait,
  onPrompt,
}: {
  chat: ChatViewController;
  onWait: () => void;
  onPrompt: (text: string) => void;
}) {
  const isLoading = useValue(chat.history.historyLoading);
  const hasFailed = useValue(chat.history.historyFailed);
  // `isHistoryLoaded` is a plain property that announces nothing itself, so it is read again when
  // `historyLoading` does.
  const isLoaded = useRead(chat.history.historyLoading, () => chat.history.isHistoryLoaded);
  // Any blocked text takes the suggestions away: the guide then still says who the agent is but
  // offers nothing to send to the composer.
  const canWrite = useValue(chat.blockedText) === undefined;
  // Both are needed: a loaded history that is loading again while empty shows the spinner, not the
  // guide.
  if (isLoaded && !isLoading) {
    return <ChatEmptyGuide chat={chat} onPrompt={canWrite ? onPrompt : undefined} />;
  }
  // Loading and failure are drawn independently of each other. When neither holds and nothing is
  // loaded yet, the box just stays empty.
  return (
    <div className={styles.empty}>
      {isLoading && (
        <ArriveFade grace onGrace={onWait} data-testid="flow-boot">
          <KelvoSpinLoader size={20} />
        </ArriveFade>
      )}
      {hasFailed && (
        <HistoryStatus
          chat={chat}
          failed
          onRetry={() => void chat.history.ensureHistory()}
          data-testid="flow-failed"
        />
      )}
    </div>
  );
}

/** Lets messages that are scrolled under the header fade there. */
export function TopEdge({ scroll, height }: { scroll: ListScroll; height: number }) {
  const shown = useValue(scroll.contentAbove);
  // With reduced transparency the fade below the band shrinks from 16 to 0, so the edge ends
  // sharply.
  const solid = useReduceTransparency();
  // Over messages that have just appeared it is simply there.
  const [moved, setMoved] = useState(false);
  // `moved` goes from false to true and never back, so `data-still` is gone for good after the
  // first movement. What `onceMoved` returns is the cleanup, for an edge that leaves before then.
  useEffect(() => scroll.onceMoved(() => setMoved(true)), [scroll]);
  return (
    <div
      className={edge.edge}
      data-shown={shown || undefined}
      data-solid={solid || undefined}
      data-still={!moved || undefined}
    >
      <div className={edge.band} style={{ height }} />
      <div className={edge.fade} style={{ height: solid ? 0 : 16 }} />
    </div>
  );
}
