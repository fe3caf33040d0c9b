/*
 * Renders where the unfolded decision is answered: the last error, the picked option, a text field
 * and a send button. It holds no part of the answer itself; rows and busy flags come from the
 * sheet's view, the typed words from its `text` notifier, and each change goes straight back
 * through `write` or `pick`. The send button and the resend link run the same `send`, and the
 * sheet decides whether anything goes out. A frozen row or a send in progress turns the field
 * read-only and takes the handler off the unpick button.
 */
import { type RefObject, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { Pressable } from '../../../motion/pressable';
import { SettleIn } from '../../../motion/settle_in';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './decision_answer.module.css';
import type { DecisionSheetItem, DecisionSheetState } from './decision_sheet_state';

/** Where the member answers the unfolded decision. */
export function DecisionAnswer({
  sheet,
  ref,
}: {
  sheet: DecisionSheetState;
  ref: RefObject<HTMLDivElement | null>;
}) {
  const { items, expandedId, batchSending } = useValue(sheet.view);
  const text = useValue(sheet.text);
  const input = useRef<HTMLTextAreaElement>(null);
  // Rows that are fading out stay in `items`, so they are skipped here; the area must not offer an
  // answer for a decision that has left the list.
  const item = items.find(({ row, leaving }) => !leaving && row.decision.id === expandedId);
  // The hooks stand above this return, so their order stays the same when no decision is unfolded.
  if (!item) return null;
  const { row, draft } = item;
  const { id, options } = row.decision;
  const isFrozen = row.frozenState !== undefined;
  const isBusy = row.sending || batchSending;
  // Compared with undefined because 0 is a valid choice: with 是 and 否 as options, choice 0 gives
  // 是.
  const picked = draft.choice === undefined ? undefined : options?.[draft.choice];
  const send = async () => {
    // Answered: there is nothing left to write.
    if (await sheet.send()) input.current?.blur();
  };
  return (
    <div ref={ref} className={styles.answer}>
      {!isFrozen && row.error && (
        <Problem row={row} onResend={isBusy || !row.retryable ? undefined : () => void send()} />
      )}
      {picked !== undefined && (
        <SettleIn key={`${id}-${picked}`} className={styles.picked}>
          <span>
            <b>选</b> {picked}
          </span>
          <Pressable
            kind="text"
            className={styles.unpick}
            aria-label="取消所选"
            onClick={isBusy || isFrozen ? undefined : () => sheet.pick(draft.choice ?? 0)}
            data-testid="decision-unpick"
          >
            <KelvoLineIcon kind="x" size={16} />
          </Pressable>
        </SettleIn>
      )}
      <div className={styles.line}>
        <textarea
          ref={input}
          className={styles.input}
          rows={1}
          value={text}
          placeholder={hintOf(picked, options)}
          readOnly={isBusy || isFrozen}
          onChange={(event) => sheet.write(event.target.value)}
          data-busy={isBusy || undefined}
          data-testid="decision-input"
        />
        <SendButton sheet={sheet} sending={row.sending && !batchSending} onSend={send} />
      </div>
    </div>
  );
}

/**
 * The pick is tested first, since a decision with a picked option still has its options and would
 * otherwise ask for a choice again.
 */
function hintOf(picked: string | undefined, options: readonly string[] | undefined): string {
  if (picked !== undefined) return '补一句（可不写）';
  return options ? '点上面的选项，或直接写你的答复' : '写你的答复';
}

function Problem({ row, onResend }: { row: DecisionSheetItem['row']; onResend?: () => void }) {
  return (
    <div role="alert">
      <ArriveFade token={row.error} className={styles.problem}>
        <KelvoLineIcon kind={row.offline ? 'wifiOff' : 'alert'} size={16} />
        <span>{row.error}</span>
        {onResend && (
          <Pressable
            kind="text"
            className={styles.resend}
            onClick={onResend}
            data-testid="decision-resend"
          >
            重发
          </Pressable>
        )}
      </ArriveFade>
    </div>
  );
}

function SendButton({
  sheet,
  sending,
  onSend,
}: {
  sheet: DecisionSheetState;
  /**
   * The caller passes false during a batch, so this button does not show a batch as its own
   * sending.
   */
  sending: boolean;
  onSend: () => Promise<void>;
}) {
  const canSend = useValue(sheet.canSend);
  const spins = useBusyGrace(sending);
  return (
    <Pressable
      kind="send"
      className={styles.send}
      aria-label={sending ? '正在发送' : '发送'}
      onClick={canSend ? () => void onSend() : undefined}
      data-testid="decision-send"
    >
      <span className={styles.disc} data-active={canSend || sending || undefined}>
        {spins ? <KelvoSpinLoader size={16} /> : <KelvoLineIcon kind="up" size={18} />}
      </span>
    </Pressable>
  );
}
