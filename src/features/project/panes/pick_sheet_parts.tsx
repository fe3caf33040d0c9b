/*
 * Provides the head and the rows for sheets in which several entries are picked. Neither part
 * keeps the selection: the caller passes in what is picked, enabled and busy, and gets closing,
 * acting and toggling back as callbacks.
 */
import type { ReactNode } from 'react';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './pick_sheet_parts.module.css';

/** The head of a sheet in which the member picks several of a list: the way out, and what to do with them. */
export function PickHead({
  title,
  action,
  busyAction = action,
  enabled,
  busy,
  onClose,
  onAction,
  'data-testid': testId,
}: {
  title: string;
  action: string;
  /** What the button says to screen readers while it works. */
  busyAction?: string;
  /**
   * Whether there is something to act on; the button needs this and no running work.
   */
  enabled: boolean;
  busy: boolean;
  onClose: () => void;
  onAction: () => void;
  'data-testid': string;
}) {
  // `busy` blocks both buttons at once, while the spinner and the spoken label go by `spins`. The
  // button can therefore be disabled and still look as before.
  const spins = useBusyGrace(busy);
  // `data-off` is set only when there is nothing to act on. During work the button is disabled
  // without that mark, so the two cases can be styled apart.
  return (
    <header className={styles.head}>
      <KelvoGlassButton
        flat
        label="关闭"
        icon={<KelvoLineIcon kind="x" size={20} />}
        enabled={!busy}
        onClick={onClose}
      />
      <h1>{title}</h1>
      <Pressable
        kind="chrome"
        foreground
        className={styles.action}
        aria-label={spins ? busyAction : action}
        disabled={!enabled || busy}
        data-off={(!enabled && !busy) || undefined}
        data-testid={testId}
        onClick={onAction}
      >
        <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={16} stillOnReduce />}>
          <TextSwap text={action} />
        </BusyLabel>
      </Pressable>
    </header>
  );
}

/** One that can be picked, or, with `isTaken`, that can't any more. */
export function PickRow({
  id,
  lead,
  name,
  isAgent = false,
  line,
  isPicked,
  isTaken,
  onToggle,
  'data-testid': testId,
}: {
  id: string;
  lead: ReactNode;
  name: string;
  isAgent?: boolean;
  /** Under the name. */
  line?: string;
  /**
   * Taken rows need this set by the caller as well, or they are announced as unchecked.
   */
  isPicked: boolean;
  /**
   * Disables the row and puts an empty element in place of the tick.
   */
  isTaken: boolean;
  onToggle: (id: string) => void;
  'data-testid': string;
}) {
  // The whole row acts as one checkbox, and its tick moves only when the caller passes a new
  // `isPicked`. The label joins name and line, so a taken person without a device reads as the
  // name followed by `，已在项目中`; without a line it is the name alone.
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      role="checkbox"
      aria-checked={isPicked}
      aria-label={[name, line].filter(Boolean).join('，')}
      disabled={isTaken}
      data-testid={testId}
      onClick={() => onToggle(id)}
    >
      <span className={styles.lead}>{lead}</span>
      <span className={styles.texts}>
        <span className={styles.name}>
          <span>{name}</span>
          {isAgent && <KelvoTag label="Agent" />}
        </span>
        {line && <span className={styles.line}>{line}</span>}
      </span>
      {isTaken ? (
        <span className={styles.noCheck} />
      ) : (
        <span className={styles.check} data-on={isPicked || undefined}>
          <KelvoLineIcon kind="check" size={14} />
        </span>
      )}
    </Pressable>
  );
}
