import type { ReactNode } from 'react';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { KelvoLineIcon } from '../icons/line_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './alert.module.css';
import { useOverlayFrame } from './overlay_frame';

/** The card of every alert, in the middle of what the keyboard leaves of the screen. Higher, it scrolls. */
export function AlertCard({ paddingTop, children }: { paddingTop?: number; children: ReactNode }) {
  const { keyboard, top, bottom } = useOverlayFrame();
  // Above the keyboard all of the room is needed.
  const margins = keyboard > 0 ? keyboard : top + bottom + 48;
  return (
    <KelvoGlassSurface
      glassKind="regular"
      radius={30}
      className={styles.card}
      style={{
        marginBottom: keyboard,
        maxHeight: `calc(100% - ${margins}px)`,
        overflowY: 'auto',
        paddingTop,
      }}
    >
      {children}
    </KelvoGlassSurface>
  );
}

export function AlertText({ title, message }: { title: string; message?: ReactNode }) {
  return (
    <>
      <h2 className={styles.title}>{title}</h2>
      {message && <p className={styles.message}>{message}</p>}
    </>
  );
}

/** `busy` soon shows a spinner in place of the label. */
export function AlertButton({
  label,
  tone,
  busy = false,
  dimmed,
  autoFocus,
  onClick,
}: {
  label: string;
  tone: 'neutral' | 'primary' | 'danger';
  busy?: boolean;
  dimmed?: boolean;
  /** Has the focus when the alert opens. */
  autoFocus?: boolean;
  onClick: () => void;
}) {
  const spinning = useBusyGrace(busy);
  return (
    <Pressable
      kind="chrome"
      className={styles.button}
      data-tone={tone}
      data-dimmed={dimmed || undefined}
      data-autofocus={autoFocus || undefined}
      onClick={onClick}
    >
      <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={16} />}>
        <span className={styles.label}>{label}</span>
      </BusyLabel>
    </Pressable>
  );
}

export function AlertError({ message }: { message: string }) {
  return (
    <p role="alert" className={styles.error}>
      <KelvoLineIcon kind="alert" size={14} />
      <span>{message}</span>
    </p>
  );
}
