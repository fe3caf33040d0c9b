import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useValue } from '../../../core/use_value';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { TextSwap } from '../../../motion/content_swap';
import { MotionBadge } from '../../../motion/motion_badge';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { Pressable } from '../../../motion/pressable';
import { countText } from '../../../widgets/controls/count_text';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './chat_decision_sheet.module.css';
import { DecisionAnswer } from './decision_answer';
import { DecisionList } from './decision_list';
import { type DecisionSheetState, isOpen, isSendingOne } from './decision_sheet_state';

/** The message that the member wants to see, or nothing left to decide. */
export type DecisionSheetEnd = { readonly messageId: string } | 'allDone';

/** On tablets, between the sheet and the keyboard. */
export const padKeyboardGap = 12;
/** What stays free above the sheet, with its grabber and lower edge. */
const topReserve = 45;
/** So long the member sees that all is done. */
const doneTime = 1020;
const toastGap = 12;

/** Where the member decides what agents have asked in a conversation. */
export function ChatDecisionSheet({
  sheet,
  page,
}: {
  sheet: DecisionSheetState;
  page: PageEntry<DecisionSheetEnd>;
}) {
  const { toast, metrics } = useOverlayHost();
  const { items, expandedId, allDone } = useValue(sheet.view);
  const column = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const answer = useRef<HTMLDivElement>(null);
  const size = useSheetHeight(sheet, column, list);
  useEffect(() => {
    if (!allDone) return;
    const timer = setTimeout(() => page.maybePop('allDone'), doneTime);
    return () => clearTimeout(timer);
  }, [allDone, page]);

  const dismiss = (decisionId: string) => {
    const top = answer.current?.getBoundingClientRect().top ?? 0;
    // Over the list, unless that ends with this decision.
    const isLast = items.filter(({ leaving }) => !leaving).length === 1;
    const place = { bottom: metrics.value.height - top + toastGap, aboveSheet: false };
    const offer = toast.show('check', '已忽略', {
      action: { label: '撤销', run: () => sheet.undoDismiss(decisionId) },
      ...(!isLast && place),
    });
    sheet.dismiss(decisionId, () => toast.retractAction(offer));
  };
  return (
    // A tap beside the text must not take the focus from it: the keyboard would go.
    // biome-ignore lint/a11y/noStaticElementInteractions: it does nothing but keep the focus
    <div
      ref={column}
      className={styles.sheet}
      style={size}
      onMouseDown={(event) => {
        if (!(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
      }}
    >
      <Head sheet={sheet} onClose={() => page.pop()} />
      <DecisionList
        ref={list}
        sheet={sheet}
        onLocate={(messageId) => page.pop({ messageId })}
        onDismiss={dismiss}
      />
      {expandedId !== undefined && <DecisionAnswer ref={answer} sheet={sheet} />}
    </div>
  );
}

/** The sheet keeps the height that its list has at first: it neither shrinks nor grows as decisions go and come. */
function useSheetHeight(
  sheet: DecisionSheetState,
  column: React.RefObject<HTMLDivElement | null>,
  list: React.RefObject<HTMLDivElement | null>,
) {
  const { items, listId } = useValue(sheet.view);
  const { height, top, keyboard, pad, sheetBottom } = useOverlayFrame();
  const below = pad ? (keyboard > 0 ? keyboard + padKeyboardGap : 120) : sheetBottom;
  const room = Math.max(0, height - top - topReserve - below);
  const [kept, setKept] = useState(0);
  const isEmpty = items.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list may need more room
  useLayoutEffect(() => {
    if (isEmpty || !column.current || !list.current) return;
    const { scrollHeight, clientHeight } = list.current;
    const needed = column.current.offsetHeight + scrollHeight - clientHeight;
    setKept((kept) => Math.max(kept, needed));
  }, [isEmpty, listId]);
  return { height: kept > 0 ? Math.min(kept, room) : undefined, maxHeight: room };
}

function Head({ sheet, onClose }: { sheet: DecisionSheetState; onClose: () => void }) {
  const open = useValue(sheet.view).items.filter(
    (item) => !item.leaving && isOpen(item.row),
  ).length;
  return (
    <header className={styles.head}>
      <KelvoGlassButton
        flat
        label="关闭"
        icon={<KelvoLineIcon kind="x" size={20} />}
        onClick={onClose}
        data-testid="decision-close"
      />
      <h2 aria-label={open > 0 ? `等你定 · ${open} 件` : '等你定'}>
        {open > 0 ? (
          <>
            等你定 · <TextSwap text={`${open}`} className={styles.count} /> 件
          </>
        ) : (
          '等你定'
        )}
      </h2>
      <SendAllButton sheet={sheet} />
    </header>
  );
}

/** Sends every answer that is ready. */
function SendAllButton({ sheet }: { sheet: DecisionSheetState }) {
  const view = useValue(sheet.view);
  const { batchSending } = view;
  const isSending = isSendingOne(view);
  const spins = useBusyGrace(batchSending);
  const send = () => {
    // Written: the keyboard can go.
    (document.activeElement as HTMLElement | null)?.blur();
    void sheet.sendAll();
  };
  const label = (count: number) => {
    if (spins) return '正在发送';
    return count === 1 ? '发送已答的 1 件' : `一起发送已答的 ${count} 件`;
  };
  return (
    <MotionBadge count={useValue(sheet.batchCount)} steady className={styles.sendAllPlace}>
      {(count) => (
        <Pressable
          kind="chrome"
          foreground
          className={styles.sendAll}
          aria-label={label(count)}
          onClick={batchSending || isSending ? undefined : send}
          data-dimmed={isSending || undefined}
          data-testid="decision-send-all"
        >
          <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={16} />}>
            <span className={styles.sendAllLabel}>
              发送
              <TextSwap text={countText(count)} className={styles.count} />件
            </span>
          </BusyLabel>
        </Pressable>
      )}
    </MotionBadge>
  );
}
