import { type ReactNode, useRef, useState } from 'react';
import { FoldReveal } from '../../motion/fold';
import type { PageEntry } from '../../motion/pages/page_stack';
import { KelvoGlassButton, KelvoGlassTextButton } from '../glass/glass_button';
import { KelvoLineIcon } from '../icons/line_icon';
import { DividedRows } from '../rows/divided_rows';
import styles from './sheet_frame.module.css';
import { useGiveUpGuard } from './use_give_up_guard';

/** A small sheet on which the member edits something. While `busy` it cannot be left. */
export function MeSheetFrame<T>({
  page,
  title,
  actionLabel,
  busy,
  onAction,
  atStake = false,
  onGiveUp,
  testIds,
  children,
}: {
  page: PageEntry<T>;
  title: string;
  actionLabel: string;
  busy: boolean;
  onAction: () => void;
  /** The member has changed something that is not given up unasked. */
  atStake?: boolean;
  onGiveUp?: () => void;
  testIds?: { readonly close: string; readonly action: string };
  children: ReactNode;
}) {
  useGiveUpGuard({ busy, atStake, onGiveUp });
  return (
    <>
      <header className={styles.bar}>
        <KelvoGlassButton
          flat
          label="关闭"
          icon={<KelvoLineIcon kind="x" size={20} />}
          enabled={!busy}
          data-testid={testIds?.close}
          onClick={() => page.maybePop()}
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
