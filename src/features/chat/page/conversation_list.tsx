import { useRead, useValue } from '../../../core/use_value';
import edge from '../../../motion/scroll_edge_fade.module.css';
import { StaleDim } from '../../../motion/stale_dim';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import styles from './conversation_list.module.css';
import { ListFloater } from './list_floater';
import type { ListScroll } from './list_scroll';
import { MessageList } from './message_list';
import type { OpenConversation } from './open_conversation';

/** The list of messages and what floats over it. */
export function ConversationList({ conversation }: { conversation: OpenConversation }) {
  const { chat, scroll, locator } = conversation;
  const inWindow = useRead(chat.keys, () => chat.isWindowMode);
  const unread = useValue(scroll.unreadBelow);
  const news = unread > 0 ? `${unread} 条新消息` : undefined;
  return (
    <div className={styles.frame}>
      <StaleDim stale={useValue(locator.loading)} className={styles.list}>
        <MessageList
          chat={chat}
          scroll={scroll}
          wanted={useValue(locator.wanted)}
          hidden={useValue(locator.hidden)}
        />
      </StaleDim>
      <ListFloater
        label={inWindow ? '回到最新' : news}
        emphasis={!inWindow}
        onClick={() => (inWindow ? void chat.returnToLatest() : scroll.toNewest())}
      />
    </div>
  );
}

/** Lets messages that are scrolled under the header fade there. */
export function TopEdge({ scroll, height }: { scroll: ListScroll; height: number }) {
  const shown = useValue(scroll.contentAbove);
  const solid = useReduceTransparency();
  return (
    <div className={edge.edge} data-shown={shown || undefined} data-solid={solid || undefined}>
      <div className={edge.band} style={{ height }} />
      <div className={edge.fade} style={{ height: 16 }} />
    </div>
  );
}
