import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { Pressable } from '../../../motion/pressable';
import type { Message } from '../../../protocol/message';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { ChatCardSwap } from '../../../widgets/cards/chat_card_swap';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useChatPage } from '../chat_page_seam';
import type { ChatBerrVm } from '../model/chat_item_vms';
import type { ChatOfRows } from '../rows/message_views';
import styles from './chat_billing_error_card.module.css';
import { useModelSwitch } from './use_model_switch';

interface BillingErrorProps {
  readonly error: Message;
  readonly berr: ChatBerrVm;
  readonly chat: ChatOfRows;
}

/** Leads the member on: another model for the agent, then the message that failed once more. */
export function ChatBillingErrorCard(props: BillingErrorProps) {
  const { kind, disposal } = props.berr;
  const hint =
    kind === 'org'
      ? '企业积分余额不足，请联系企业管理员充值 · 也可切换模型后一键重发'
      : '积分余额不足，可在桌面端充值 · 也可切换模型后一键重发';
  const name = disposal?.modelName;
  const isOver = disposal?.trigger.kind === 'none';
  return (
    <ChatCardChrome.Shell className={isOver ? '' : styles.card}>
      <div className={styles.title}>
        <span className={styles.ban}>
          <KelvoLineIcon kind="ban" size={18} />
        </span>
        本次请求未执行
      </div>
      <div className={styles.hint}>{hint}</div>
      <ChatCardSwap kind="land" swapKey={disposal && `${name}`}>
        {disposal && (
          <div className={styles.switched}>
            <KelvoLineIcon kind="check" size={16} />
            <span>
              {name ? `已切换到 ${name}` : '已切换模型'} <i>· 即时生效</i>
            </span>
          </div>
        )}
      </ChatCardSwap>
      <Actions {...props} />
    </ChatCardChrome.Shell>
  );
}

function Actions({ error, berr, chat }: BillingErrorProps) {
  const page = useChatPage();
  const modelSwitch = useModelSwitch(chat);
  const spins = useBusyGrace(modelSwitch.loading);
  const trigger = berr.disposal?.trigger;
  if (!trigger) {
    return (
      <div className={styles.actions}>
        <Pressable kind="object" className={styles.pill} onClick={() => modelSwitch.start(error)}>
          <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={16} />}>
            切换模型
          </BusyLabel>
        </Pressable>
      </div>
    );
  }
  if (trigger.kind === 'none') return null;
  const resend = () => {
    if (chat.billing.resendBerrTrigger(error.id)) page.sendToBottom();
  };
  return (
    <div className={styles.actions}>
      <Pressable kind="text" className={styles.edit} onClick={() => page.editText(trigger.text)}>
        重新编辑
      </Pressable>
      {trigger.kind === 'resend' && (
        <Pressable kind="object" className={`${styles.pill} ${styles.main}`} onClick={resend}>
          重发原消息
        </Pressable>
      )}
    </div>
  );
}
