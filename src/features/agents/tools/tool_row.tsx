/*
 * Draws one tool as a row that acts as a single switch, with its description, a passing busy note
 * and, for tools that need another, a line saying so. It holds no state: whether it is on and
 * whether it is locked both come from the set of enabled ids, and a tap goes straight to the
 * caller.
 */
import { ArriveFade } from '../../../motion/arrive_fade';
import { ExitHold } from '../../../motion/exit_out';
import { FoldReveal } from '../../../motion/fold';
import { MobileSwitch } from '../../../widgets/controls/mobile_switch';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import { type AgentToolGroup, isLocked, requiresText } from './agent_tool_groups';
import styles from './tool_row.module.css';

export function ToolRow({
  group,
  enabled,
  busyNote,
  onToggle,
}: {
  group: AgentToolGroup;
  enabled: ReadonlySet<string>;
  /** What is being done with the tool, when that takes its time. */
  busyNote?: string;
  onToggle: () => void;
}) {
  const { id, label, description, note, requires } = group;
  const isOn = enabled.has(id);
  // Being locked changes the look and the spoken description, but does not disable the row:
  // `onToggle` still runs, and what a tap on a locked tool does is up to the caller. Where
  // `requires` is set, the lock line stays in the tree and is folded by this flag, so it can move
  // both ways. `locked || undefined` drops the data attribute, since React would write false out
  // as "false".
  const locked = isLocked(group, enabled);
  return (
    <KelvoPressableRow
      role="switch"
      aria-checked={isOn}
      aria-label={label}
      aria-description={locked ? requiresText(group) : undefined}
      data-testid={`tool-${id}`}
      onClick={onToggle}
    >
      <span className={styles.row}>
        <span className={styles.main}>
          <span className={styles.texts}>
            <span className={styles.label} data-locked={locked || undefined}>
              {label}
            </span>
            <span className={styles.description}>{description}</span>
            <ExitHold value={busyNote} shape="fade" className={styles.busy}>
              {(text) => (
                <ArriveFade className={styles.busyNote}>
                  <KelvoSpinLoader size={14} />
                  <span role="status" data-testid={`busy-${id}`}>
                    {text}
                  </span>
                </ArriveFade>
              )}
            </ExitHold>
          </span>
          <MobileSwitch value={isOn} />
        </span>
        {requires && (
          <FoldReveal open={locked}>
            <span className={styles.lock}>
              <KelvoLineIcon kind="lock" size={12} />
              {requiresText(group)}
            </span>
          </FoldReveal>
        )}
        {note && <span className={styles.note}>{note}</span>}
      </span>
    </KelvoPressableRow>
  );
}
