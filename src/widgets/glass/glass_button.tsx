import type { ReactNode } from 'react';
import { useBusyGrace } from '../../motion/busy_grace';
import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './glass_button.module.css';
import { KelvoGlassSurface } from './glass_surface';

interface ButtonProps {
  onClick?: () => void;
  'aria-description'?: string;
  'data-testid'?: string;
}

/** A round button of a top bar, with an icon. `flat` is for sheets, which are glass already. */
export function KelvoGlassButton({
  label,
  icon,
  enabled = true,
  flat = false,
  ...button
}: {
  /** What a screen reader says. */
  label: string;
  icon: ReactNode;
  enabled?: boolean;
  flat?: boolean;
} & ButtonProps) {
  return (
    <Pressable
      {...button}
      kind="chrome"
      foreground
      className={styles.round}
      aria-label={label}
      disabled={!enabled}
      data-flat={flat || undefined}
    >
      {flat ? (
        <span className={styles.face}>{icon}</span>
      ) : (
        <KelvoGlassSurface glassKind="regular" radius={22} className={styles.face}>
          {icon}
        </KelvoGlassSurface>
      )}
    </Pressable>
  );
}

/** A button of a top bar with a text. `primary` is filled; `busy` refuses taps and soon shows a spinner. */
export function KelvoGlassTextButton({
  label,
  primary = false,
  enabled = true,
  busy = false,
  onClick,
  ...button
}: {
  label: string;
  primary?: boolean;
  enabled?: boolean;
  busy?: boolean;
} & ButtonProps) {
  const spinning = useBusyGrace(busy);
  const filled = primary && (enabled || busy);
  const face = (
    <>
      <span className={styles.label} data-hidden={spinning || undefined}>
        {label}
      </span>
      {spinning && (
        <span className={styles.spinner}>
          <KelvoSpinLoader size={16} stillOnReduce />
        </span>
      )}
    </>
  );
  return (
    <Pressable
      {...button}
      kind="chrome"
      foreground
      className={styles.pill}
      disabled={!enabled || busy || !onClick}
      onClick={onClick}
      data-filled={filled || undefined}
      data-dimmed={!enabled || undefined}
    >
      {filled ? (
        <span className={styles.body}>{face}</span>
      ) : (
        <KelvoGlassSurface glassKind="regular" radius={22} className={styles.body}>
          {face}
        </KelvoGlassSurface>
      )}
    </Pressable>
  );
}
