/*
 * Lays out one message in one of three forms: a billing error in a view of its own, a file with
 * any words below it, or words alone. The last two sit inside the long-press area that opens the
 * message menu, together with the mark for open decisions on messages of others. The send mark
 * stands outside that area and retries through the chat's writing.
 */
import { type ReactNode, useState } from 'react';
import { KelvoContextMenuPress } from '../../../widgets/overlays/context_menu/context_menu_press';
import { useChatPage } from '../chat_page_seam';
import { showsCard } from '../model/chat_billing_error_rule';
import type { ChatMessageVm } from '../model/chat_item_vms';
import { ChatSendMark } from './chat_send_mark';
import styles from './message_bubble.module.css';
import { MessageDecisions } from './message_decisions';
import { useMessageMenu } from './message_menu';
import { attachmentKindOf, type ChatMessageSetting, type ChatMessageViews } from './message_views';
import { MessageWords } from './message_words';
import { QuoteBlock } from './quote_block';

/** What was said, words or a file, with the menu of a long press; beside it how the sending goes. */
export function MessageBubble({
  vm,
  chat,
  views,
  claimBlocks,
  onOpenDecisions,
}: ChatMessageSetting & { vm: ChatMessageVm }) {
  const { message, senderKind, sendState, timeText, berr } = vm;
  const { id, channelId, text } = message;
  const mine = senderKind === 'me';
  const side = mine ? styles.own : '';
  const openMenu = useMessageMenu(chat);
  const page = useChatPage();
  // Fixed when the row mounts. A message that was unsent then keeps its send mark mounted after
  // `sendState` turns `undefined`, so the mark can still react to that; a row that mounts with a
  // sent message never gets one.
  const [wasUnsent] = useState(sendState !== undefined);
  const retry = () => {
    // The page scrolls only if the retry was taken up, and the mark gets the same answer.
    const isSent = chat.writing.retry(id);
    // There it arrives, wherever it stood.
    if (isSent) page.sendToBottom();
    return isSent;
  };
  // Needs both the error and a view for it; without the view the message falls through to the
  // usual bubble. The early return below stands after all hooks, so their order holds.
  const BillingError = berr && views.billingError;
  if (BillingError) {
    // Its card has no time.
    const isCard = showsCard(berr);
    return (
      <div className={isCard ? styles.card : styles.line}>
        <BillingError vm={vm} chat={chat} />
        {!isCard && <time className={styles.time}>{timeText}</time>}
      </div>
    );
  }

  // A file moves the bubble style from the press area to an inner box around the words. If its
  // text is blank that box is not drawn, and the time inside it goes missing too, so the row adds
  // a time at its end.
  const isFile = attachmentKindOf(message) !== undefined;
  const words = <MessageWords vm={vm} claimBlocks={claimBlocks} />;
  return (
    <div className={styles.line} data-mine={mine || undefined}>
      <KelvoContextMenuPress
        className={`${isFile ? styles.file : styles.bubble} ${side}`}
        focusable={!isFile}
        onOpen={(lift) => void openMenu(message, lift)}
      >
        {isFile ? (
          <FileWithWords vm={vm} views={views}>
            <div className={`${styles.bubble} ${side}`}>{words}</div>
          </FileWithWords>
        ) : (
          words
        )}
        {onOpenDecisions && !mine && (
          <MessageDecisions
            channelId={channelId}
            messageId={id}
            onOpen={() => onOpenDecisions(id)}
          />
        )}
      </KelvoContextMenuPress>
      {wasUnsent && <ChatSendMark state={sendState} onRetry={retry} />}
      {isFile && text.trim() === '' && <time className={styles.time}>{timeText}</time>}
    </div>
  );
}

/** A file, and below it what was written to it. */
function FileWithWords({
  vm,
  views,
  children,
}: {
  vm: ChatMessageVm;
  views: ChatMessageViews;
  children: ReactNode;
}) {
  const { text, media, replyTo } = vm.message;
  const kind = attachmentKindOf(vm.message);
  // Capitalised because JSX would take a lowercase name for an HTML tag. Stays `undefined` for a
  // kind the page has no view for, which then shows the file's name.
  const View = kind && views[kind];
  // With words, `MessageWords` draws the quote itself; drawing it here as well would show it
  // twice.
  const hasWords = text.trim() !== '';
  return (
    <>
      {!hasWords && replyTo && <QuoteBlock replyTo={replyTo} />}
      {View ? <View vm={vm} /> : <span className={styles.quiet}>{media?.name || '文件'}</span>}
      {hasWords && children}
    </>
  );
}
