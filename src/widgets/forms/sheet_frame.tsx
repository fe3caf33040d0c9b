import { type ReactNode, useRef, useState } from 'react';
import type { ValueListenable } from '../../core/notifier';
import { FoldReveal } from '../../motion/fold';
import { usePopGuard } from '../../motion/pages/page_context';
import type { PageEntry } from '../../motion/pages/page_stack';
import { KelvoGlassButton, KelvoGlassTextButton } from '../glass/glass_button';
import { KelvoLineIcon } from '../icons/line_icon';
import { useOverlays } from '../overlays/kelvo_overlays';
import { DividedRows } from '../rows/divided_rows';
import { giveUpQuestion } from './give_up_question';
import styles from './sheet_frame.module.css';

/** A small sheet on which the member edits something. While `busy` it cannot be left. */
export function MeSheetFrame<T>({
  page,
  title,
  actionLabel,
  busy,
  onAction,
  draft,
  onGiveUp,
  testIds,
  children,
}: {
  page: PageEntry<T>;
  title: string;
  actionLabel: string;
  busy: boolean;
  onAction: () => void;
  /** What the member has changed: it is not given up unasked. */
  draft?: ValueListenable<object>;
  /** The member wants none of what they entered; a tap beside the sheet does not say so. */
  onGiveUp?: () => void;
  testIds?: { readonly close: string; readonly action: string };
  children: ReactNode;
}) {
  usePopGuard(!busy);
  const overlays = useOverlays();
  const close = async () => {
    const isAtStake = onGiveUp && draft && Object.keys(draft.value).length > 0;
    if (isAtStake && !(await overlays.confirmDanger(giveUpQuestion))) return;
    onGiveUp?.();
    page.maybePop();
  };
  return (
    <>
      <header className={styles.bar}>
        <KelvoGlassButton
          flat
          label="关闭"
          icon={<KelvoLineIcon kind="x" size={20} />}
          enabled={!busy}
          data-testid={testIds?.close}
          onClick={() => void close()}
        />
        <h2 className={styles.title}>{title}</h2>
        <KelvoGlassTextButton
          primary
          label={actionLabel}
          busy={busy}
          data-testid={testIds?.action}
          onClick={onAction}
        />
      </header>
      <div className={styles.body}>{children}</div>
    </>
  );
}

/** A card of rows, with what is to be said about them beneath. */
export function MeSheetGroup({
  rows,
  foot,
  error,
  errorTestId,
}: {
  rows: readonly ReactNode[];
  foot?: string;
  error?: string;
  errorTestId?: string;
}) {
  // It stays readable while the line folds away.
  const [lastError, setLastError] = useState(error);
  if (error !== undefined && error !== lastError) setLastError(error);
  const errorLine = useRef<HTMLParagraphElement>(null);
  // Not before it stands: a field that takes the focus until then would end the scrolling.
  const showError = () =>
    errorLine.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  return (
    <section className={styles.group}>
      <div className={styles.card}>
        <DividedRows>{rows}</DividedRows>
      </div>
      {foot && <p className={styles.foot}>{foot}</p>}
      <FoldReveal open={error !== undefined} dropWhenClosed onOpened={showError}>
        <p ref={errorLine} className={styles.error} role="alert" data-testid={errorTestId}>
          <KelvoLineIcon kind="alert" size={14} />
          {lastError}
        </p>
      </FoldReveal>
    </section>
  );
}
