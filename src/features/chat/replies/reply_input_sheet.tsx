import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useBusyGrace } from '../../../motion/busy_grace';
import { Pressable } from '../../../motion/pressable';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { isEnter } from '../../../widgets/keyboard/form_keyboard';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './reply_input_sheet.module.css';

export interface ReplyInputSheetProps {
  readonly agentName: string;
  /** The task, and the project that it belongs to. */
  readonly context: string;
  readonly question: string;
  /** What the member wrote before and did not send. */
  readonly begun: () => Promise<string | undefined>;
  readonly onChange: (answer: string) => void;
  /** Fails with the server's error. */
  readonly submit: (answer: string) => Promise<void>;
  readonly onClose: () => void;
}

/** Shows an agent's question, and takes the answer. */
export function ChatReplyInputSheet({
  agentName,
  context,
  question,
  onClose,
  ...answer
}: ReplyInputSheetProps) {
  return (
    <div className={styles.sheet}>
      <div className={styles.head}>
        <Pressable kind="chrome" className={styles.close} aria-label="关闭" onClick={onClose}>
          <KelvoLineIcon kind="x" size={20} />
        </Pressable>
        <h2>回答 {agentName} 的提问</h2>
      </div>
      <div className={styles.body}>
        <ChatCardChrome.Chip text={context} className={styles.chip} />
        <p className={styles.question}>{question}</p>
      </div>
      <AnswerBar {...answer} onSent={onClose} />
    </div>
  );
}

function AnswerBar({
  begun,
  onChange,
  submit,
  onSent,
}: Pick<ReplyInputSheetProps, 'begun' | 'onChange' | 'submit'> & { onSent: () => void }) {
  const tellFailure = useSaveFailure('没能发出回答');
  const field = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState('');
  const [busy, setBusy] = useState(false);
  const waits = useBusyGrace(busy);
  const answer = text.trim();
  useLayoutEffect(() => field.current?.focus({ preventScroll: true }), []);
  const goOn = useEffectEvent(async () => {
    const before = await begun();
    if (before) setText((text) => text || before);
  });
  useEffect(() => void goOn(), []);

  const send = async () => {
    if (!answer || busy) return;
    setBusy(true);
    try {
      await submit(answer);
      onSent();
    } catch (error) {
      setBusy(false);
      // The sheet may be closed by now, as when a tablet was folded.
      field.current?.focus();
      tellFailure(FailText.wordsOf(error) ?? '提交失败，请重试');
    }
  };
  return (
    <div className={styles.bar}>
      <textarea
        ref={field}
        className={styles.field}
        rows={1}
        placeholder="输入回答…"
        aria-label="回答"
        enterKeyHint="send"
        readOnly={busy}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          onChange(target.value);
        }}
        onKeyDown={(event) => {
          if (!isEnter(event) || event.shiftKey) return;
          event.preventDefault();
          void send();
        }}
      />
      <Pressable
        kind="send"
        className={styles.send}
        aria-label="发送"
        data-testid="reply-send"
        // The keyboard stays.
        onPointerDown={(event) => event.preventDefault()}
        onClick={() => void send()}
      >
        <span className={styles.sendFace} data-active={answer !== '' || undefined}>
          {waits ? <KelvoSpinLoader size={16} /> : <KelvoLineIcon kind="up" size={18} />}
        </span>
      </Pressable>
    </div>
  );
}
