import { PreserveSwitcher } from '../../../motion/content_swap';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { showsCard } from '../model/chat_billing_error_rule';
import type { ChatBerrVm } from '../model/chat_item_vms';
import type { ChatMessageViewProps, ChatOfRows } from '../rows/message_views';
import { ChatBillingErrorCard } from './chat_billing_error_card';
import styles from './chat_billing_error_slot.module.css';

/** An agent's message that the credits are used up: a card with a way out, or a line once that is past. */
export function ChatBillingErrorSlot({ vm, chat }: ChatMessageViewProps & { chat: ChatOfRows }) {
  const { message, berr } = vm;
  if (!berr) return null;
  const isCard = showsCard(berr);
  return (
    <PreserveSwitcher swapKey={isCard} look={styles.face} className={styles.slot}>
      {isCard ? (
        <ChatBillingErrorCard error={message} berr={berr} chat={chat} />
      ) : (
        <QuietNote berr={berr} />
      )}
    </PreserveSwitcher>
  );
}

function QuietNote({ berr: { kind, disposal } }: { berr: ChatBerrVm }) {
  return (
    <div className={styles.note}>
      <span className={styles.ban}>
        <KelvoLineIcon kind="ban" size={14} />
      </span>
      {kind === 'org' && '企业'}积分余额不足，该次请求未执行
      {disposal?.kind === 'resent' && ' · 已重发'}
    </div>
  );
}
