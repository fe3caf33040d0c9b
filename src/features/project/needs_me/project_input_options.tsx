/*
 * Draws the options of a question as a radio group in which the choice can also be taken back. It
 * keeps no state: the chosen index comes from the caller, and a tap tells the caller the next one.
 * Folded, it shrinks to the chosen option, or to a line made from the number of options when none
 * is chosen.
 */
import { Pressable } from '../../../motion/pressable';
import type { ProjectTaskInputOptions } from '../../../protocol/project_task_input';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as NeedsMeText from './needs_me_text';
import styles from './project_input_options.module.css';

/** The answers that a question offers, of which the member chooses one or none. */
export function ProjectInputOptions({
  'aria-label': name,
  options: { options, recommended },
  selected: chosen,
  onSelect,
  folded = false,
  enabled,
  compact = false,
}: {
  'aria-label': string;
  options: ProjectTaskInputOptions;
  selected: number | undefined;
  /**
   * Gets undefined when the chosen option is tapped again, which takes the choice back; a tap on 1
   * while 0 is chosen gives 1.
   */
  onSelect: (index: number | undefined) => void;
  /** The keyboard takes the room: only the choice shows. */
  folded?: boolean;
  enabled: boolean;
  compact?: boolean;
}) {
  // An index without an option behind it counts as no choice: 2 with two options becomes
  // undefined, so the folded view shows its line and not an empty group.
  const selected = chosen !== undefined && options[chosen] !== undefined ? chosen : undefined;
  if (folded && selected === undefined) {
    return (
      <div className={styles.folded} data-testid="project-input-options-folded">
        {NeedsMeText.foldedOptions(options.length)}
      </div>
    );
  }
  return (
    <div
      role="radiogroup"
      aria-label={name}
      className={styles.options}
      data-compact={compact || undefined}
    >
      {options.map((label, index) => {
        const isSelected = index === selected;
        // Skipped here rather than filtered out before the map, so that the option left over keeps
        // its index, and with it its key and test id.
        if (folded && !isSelected) return null;
        const key = NeedsMeText.optionKey(index);
        const isRecommended = index === recommended;
        return (
          <Pressable
            key={key}
            kind="chrome"
            role="radio"
            className={styles.option}
            aria-checked={isSelected}
            aria-label={`${key} ${label}${isRecommended ? '，建议' : ''}`}
            data-testid={`project-input-option-${index}`}
            onClick={enabled ? () => onSelect(isSelected ? undefined : index) : undefined}
          >
            <b className={styles.key}>{key}</b>
            <span className={styles.label}>{label}</span>
            {isRecommended && <span className={styles.recommended}>建议</span>}
            <span className={styles.check}>
              <KelvoLineIcon kind="check" size={18} />
            </span>
          </Pressable>
        );
      })}
    </div>
  );
}
