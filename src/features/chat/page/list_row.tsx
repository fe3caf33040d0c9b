import { useContext } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { ArrivalGate } from '../../../motion/settle_in';
import { isCardType } from '../../../protocol/card_payload_parser';
import { OpenDecisionsContext } from '../decisions/use_chat_decisions';
import type { ChatViewController } from '../model/chat_view_controller';
import { allMessageViews } from '../rows/all_message_views';
import { ChatMessageRow } from '../rows/chat_message_row';
import { ChatThinkingRow } from '../rows/chat_thinking_row';
import { attachmentKindOf } from '../rows/message_views';
import { ChatBgWorkRow } from './chat_bg_work_row';
import styles from './list_row.module.css';
import type { ListShift } from './list_shift';

interface ListRowProps {
  readonly chat: ChatViewController;
  readonly shift: ListShift;
  readonly rowKey: string;
}

/** The row that stands for a key of the chat. */
export function ListRow(props: ListRowProps) {
  return (
    <div className={styles.row} data-key={props.rowKey}>
      <RowContent {...props} />
    </div>
  );
}

function RowContent({ chat, shift, rowKey }: ListRowProps) {
  const openDecisions = useContext(OpenDecisionsContext);
  const message = chat.messageRows.get(rowKey);
  if (message) {
    const claimBlocks = () => shift.isArriving(rowKey);
    return (
      <ChatMessageRow
        row={message}
        chat={chat}
        views={allMessageViews}
        claimBlocks={claimBlocks}
        onOpenDecisions={openDecisions}
      />
    );
  }
  const separator = chat.separatorRows.get(rowKey);
  if (separator) return <TimeSeparator text={separator} />;
  return (
    <ArrivalGate arrival={shift.arrivalOf(rowKey)}>
      <TailRow chat={chat} rowKey={rowKey} />
    </ArrivalGate>
  );
}

/** An agent at work. */
function TailRow({ chat, rowKey }: Pick<ListRowProps, 'chat' | 'rowKey'>) {
  const thinking = chat.thinkingRows.get(rowKey);
  if (thinking) return <ChatThinkingRow row={thinking} chat={chat} />;
  const work = chat.bgWorkRows.get(rowKey);
  if (!work) return null;
  return <ChatBgWorkRow row={work} time={chat.bgWorkClock.textOf(rowKey, work.value.startedAt)} />;
}

/** The rows are at least so high: a line of text with what stands above it, a file's sender, a card's head and title. */
export function leastHeightOf(chat: ChatViewController, rowKey: string): number {
  const vm = chat.messageRows.get(rowKey)?.value;
  if (!vm || vm.recallText !== undefined) return 34;
  if (attachmentKindOf(vm.message)) return vm.folded ? 48 : 56;
  const { msgType, cardPayload } = vm.message;
  // An event may be no more than a note.
  if (msgType === 'system') return 34;
  if (isCardType(msgType) && cardPayload) return 100;
  const isNamed = !chat.isDm && vm.senderKind !== 'me' && vm.message.senderName;
  return (vm.folded ? 49 : 57) + (isNamed ? 19 : 0) + leastRestOf(vm.message.text);
}

/** What a long text takes besides its first line. Long lines may be code or an address, and take no more than others. */
function leastRestOf(text: string): number {
  if (text.length < 1000) return 0;
  return text.split('\n').reduce((height, line) => height + Math.min(line.length, 100) / 6, -21);
}

/** The time of the next message, after a pause. The day before it is less in the way. */
function TimeSeparator({ text }: { text: ValueListenable<string> }) {
  const [, day, time] = /^(.+ )?(.*)$/.exec(useValue(text)) ?? [];
  return (
    <div className={styles.time}>
      {day}
      {day ? <b>{time}</b> : time}
    </div>
  );
}
